import type { ReactNode } from 'react'

interface SettingsGroupProps {
  title: string
  caption?: string
  /** The first heading of a page is its title. */
  isFirst?: boolean
  children: ReactNode
}

/** Settings of one subject, under a heading of their own. */
export function SettingsGroup({ title, caption, isFirst = false, children }: SettingsGroupProps) {
  const Title = isFirst ? 'h2' : 'h3'
  return (
    <section className="settings-group" aria-label={title}>
      <header>
        <Title>{title}</Title>
        {caption && <p>{caption}</p>}
      </header>
      {children}
    </section>
  )
}
