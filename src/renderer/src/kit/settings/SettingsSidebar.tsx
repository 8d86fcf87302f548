/*
 * Draws the sections of the settings as vertical tabs in groups, and tells the parent which one
 * was chosen. It holds no state: the parent passes in the active section, and the marked tab
 * changes once that comes back. A click and an arrow key both choose, but they report differently
 * through onPass, by which the parent decides whether the panel may cover the list.
 */
import { X } from 'lucide-react'
import type { KeyboardEvent, ReactNode } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import type { SectionGroup, SettingsSection } from './sections'

export interface SettingsSidebarProps {
  /** "Settings": the heading, and what screen readers call the navigation. */
  title: string
  groups: readonly SectionGroup[]
  /** It may be one that no group offers; then none is chosen. */
  active: SettingsSection | null
  panelId: string
  footer?: ReactNode
  onChoose(sectionId: string): void
  /** The arrow keys have reached a section, and may go on to the next; null once one is pressed. */
  onPass(sectionId: string | null): void
  onClose(): void
}

/**
 * The frame looks the tab up by this id and labels the panel with it, so both sides must build it
 * here. A panel "p1" and a section "speech" give "p1-speech".
 */
export const sectionTabId = (panelId: string, { id }: SettingsSection) => `${panelId}-${id}`

/** The sections. Arrow keys lead through all of them, across their groups. */
export function SettingsSidebar(props: SettingsSidebarProps) {
  const { title, groups, active, panelId, footer, onChoose, onPass, onClose } = props
  const sections = groups.flatMap((group) => group.sections)
  // One tab is in the tab order: the active one, else the first, so that the list can be entered
  // when no group offers the active section. Sections are compared as objects, not by id. Without
  // sections this is undefined, and keys do nothing.
  const reachable = sections.find((section) => section === active) ?? sections[0]

  function moveByKey(event: KeyboardEvent) {
    const next = reachable && itemReachedBy(event, sections, reachable, 'vertical')
    // Keys that lead to no section keep what they do by default.
    if (!next) return
    event.preventDefault()
    onChoose(next.id)
    // Named right after it is chosen, so that the parent sees the same id in both and leaves the
    // list uncovered while the keys go on.
    onPass(next.id)
    document.getElementById(sectionTabId(panelId, next))?.focus()
  }

  return (
    <div className="settings-sidebar">
      <header>
        <h1>{title}</h1>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label={`Close ${title.toLowerCase()}`}
          title="Close"
          onClick={onClose}
        >
          <X />
        </IconButton>
      </header>
      <nav aria-label="Settings navigation" onKeyDown={moveByKey}>
        {groups.map(({ label, sections: entries }) => (
          <div key={label} className="settings-sidebar-group">
            <h2>{label}</h2>
            <div role="tablist" aria-orientation="vertical" aria-label={`${label} settings`}>
              {entries.map((section) => (
                <button
                  key={section.id}
                  type="button"
                  role="tab"
                  id={sectionTabId(panelId, section)}
                  className="settings-tab"
                  aria-selected={section === active}
                  aria-controls={panelId}
                  tabIndex={section === reachable ? 0 : -1}
                  title={section.caption}
                  onClick={() => {
                    onChoose(section.id)
                    // A press means that somebody wants the panel: null matches no section, so the
                    // panel may cover the list.
                    onPass(null)
                  }}
                >
                  <section.icon />
                  <span>{section.label}</span>
                </button>
              ))}
            </div>
          </div>
        ))}
      </nav>
      {footer && <footer>{footer}</footer>}
    </div>
  )
}
