import type { ReactNode } from 'react'

export function KitSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="kit-section" aria-label={title}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

export function KitRow({ label, children }: { label?: string; children: ReactNode }) {
  return (
    <div className="kit-row">
      {label !== undefined && <span className="kit-row-label">{label}</span>}
      {children}
    </div>
  )
}
