/*
 * Renders the settings sections as grouped vertical tabs, with a close button above and the
 * version below. It keeps no state: a click or an arrow key reports the section id through
 * `onChoose`, and the selection moves once the parent passes a new `active`. Only the active tab
 * is in the Tab order, and the key handler on the surrounding nav moves between the rest.
 */
import { X } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import { SECTION_GROUPS, SECTIONS, type SettingsSection } from '../sections'

interface SettingsSidebarProps {
  /**
   * Compared by identity, so it has to be the very object held in the section groups. With an
   * equal copy no tab would be selected and none could be reached by Tab.
   */
  active: SettingsSection
  version: string
  /**
   * The id of the element that shows the section. Each tab points to it, and tab ids begin with
   * it.
   */
  panelId: string
  onChoose(sectionId: string): void
  onClose(): void
}

/**
 * A panel id of "p" and a section id of "chat" give "p-chat". Rendering and focusing both use this
 * function, so the lookup by id finds the right button.
 */
export const sectionTabId = (panelId: string, { id }: SettingsSection) => `${panelId}-${id}`

/** The sections. Arrow keys lead through all of them, across their groups. */
export function SettingsSidebar(props: SettingsSidebarProps) {
  const { active, version, panelId, onChoose, onClose } = props

  // Sits on the nav and not on each tab list, so one handler serves all groups as keys bubble up
  // from the focused button.
  function moveByKey(event: KeyboardEvent) {
    // Steps through the flat list, which is what lets the arrows cross from one group to the next.
    const next = itemReachedBy(event.key, SECTIONS, active, 'vertical')
    if (!next) return
    // Comes after the check, so that keys which lead nowhere keep their usual effect while an
    // arrow that moves does not also scroll.
    event.preventDefault()
    onChoose(next.id)
    // Every tab is already in the document, so focus can move before the parent has rendered the
    // new selection; a `tabIndex` of -1 does not prevent focus from code.
    document.getElementById(sectionTabId(panelId, next))?.focus()
  }

  return (
    <div className="settings-sidebar">
      <header>
        <h1>Settings</h1>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Close settings"
          title="Close"
          onClick={onClose}
        >
          <X />
        </IconButton>
      </header>
      <nav aria-label="Settings navigation" onKeyDown={moveByKey}>
        {SECTION_GROUPS.map(({ label, sections }) => (
          <div key={label} className="settings-sidebar-group">
            <h2>{label}</h2>
            <div role="tablist" aria-orientation="vertical" aria-label={`${label} settings`}>
              {sections.map((section) => (
                <button
                  key={section.id}
                  type="button"
                  role="tab"
                  id={sectionTabId(panelId, section)}
                  className="settings-tab"
                  aria-selected={section === active}
                  aria-controls={panelId}
                  tabIndex={section === active ? 0 : -1}
                  title={section.caption}
                  onClick={() => onChoose(section.id)}
                >
                  <section.icon />
                  <span>{section.label}</span>
                </button>
              ))}
            </div>
          </div>
        ))}
      </nav>
      <footer>v{version}</footer>
    </div>
  )
}
