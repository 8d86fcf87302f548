import type { ReactNode } from 'react'

interface SettingsGroupProps {
  title: string
  /** Stands beside the title. */
  status?: ReactNode
  caption?: ReactNode
  /** The way back, in the margin above the title, which stays where it is. */
  back?: ReactNode
  /** The first heading of a page is its title. */
  isFirst?: boolean
  /** Buttons at the end of the heading. */
  actions?: ReactNode
  children?: ReactNode
}

/** Settings of one subject, under a heading of their own. */
export function SettingsGroup(props: SettingsGroupProps) {
  const { title, status, caption, back, isFirst = false, actions, children } = props
  const Title = isFirst ? 'h2' : 'h3'
  return (
    <section className="settings-group" aria-label={title}>
      {back && <div className="settings-back">{back}</div>}
      <header>
        {status ? (
          <div className="settings-group-title">
            <Title>{title}</Title>
            {status}
          </div>
        ) : (
          <Title>{title}</Title>
        )}
        {caption && <p>{caption}</p>}
        {actions && <div className="settings-group-actions">{actions}</div>}
      </header>
      {children}
    </section>
  )
}
