import { type ComponentProps, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { classNames } from '../controls/classNames'
import { recoverFocus } from '../controls/recoverFocus'
import { useKeptFocus } from '../controls/useKeptFocus'
import { usePageEscape } from '../controls/usePageEscape'
import { takesText } from '../lib/takesText'
import { useKeptScroll } from '../pages/keepScroll'
import { ListEdge } from '../pages/ListEdge'
import { ListReturn } from '../pages/ListReturn'
import '../pages/PageSheet.css'
import { SettingsPageContext } from './onePerPage'
import { sectionTabId, SettingsSidebar, type SettingsSidebarProps } from './SettingsSidebar'
import './SettingsFrame.css'

const CHOICES = 'select, [type="checkbox"], [type="radio"], [type="range"]'

interface SettingsFrameProps extends Omit<SettingsSidebarProps, 'panelId' | 'onPass'> {
  /** The panel takes the whole sheet, for instance with a list beside its detail, and scrolls by itself. */
  isFull?: boolean
  /** The panel of the active section, or what stands in its place. */
  children: ReactNode
}

/**
 * A page of settings: its sections on the left, the open one on the right. Escape closes it, and leaves a form first
 * in which somebody has typed, also from its buttons: nobody loses a half-filled form by one key.
 */
export function SettingsFrame({ isFull = false, children, ...sidebar }: SettingsFrameProps) {
  const { title, active, onClose } = sidebar
  const panelId = useId()
  const [page] = useState(() => ({}))
  const activeTabId = active ? sectionTabId(panelId, active) : undefined
  const activeId = active?.id ?? ''
  /** The section at which somebody is in the list. It covers the panel where there is no room for both. */
  const [passedId, setPassedId] = useState<string | null>(null)
  const coversList = passedId !== activeId
  const typedIn = useRef<Element | null>(null)
  function leave() {
    const tab = activeTabId ? document.getElementById(activeTabId) : null
    const hasTyped = typedIn.current?.isConnected
    typedIn.current = null
    if (!hasTyped || !tab) return onClose()
    // Where there is no room for both, the list is covered until then.
    flushSync(() => setPassedId(activeId))
    tab.focus()
  }
  usePageEscape(leave, { coversPage: true })
  // Going back and forward changes the section as well: its panel takes the focus along, and a tab keeps it.
  useEffect(() => {
    const tab = activeTabId ? document.getElementById(activeTabId) : null
    recoverFocus(tab, tab?.closest('nav'))
  }, [activeTabId])

  return (
    <section
      className={classNames(
        'page-with-sheet takes-turns settings-page',
        coversList && 'covers-list',
      )}
      aria-label={title}
      onInput={({ target }) => {
        // A choice is saved at once, or made again as quickly.
        if (takesText(target) && !target.matches(CHOICES)) typedIn.current = target
      }}
      // What was sent is on its way.
      onSubmit={() => (typedIn.current = null)}
    >
      <SettingsSidebar {...sidebar} panelId={panelId} onPass={setPassedId} />
      <ListEdge label={`Resize ${title}`} />
      {coversList && <ListReturn title={title} onReturn={() => setPassedId(activeId)} />}
      <Panel key={active?.id} id={panelId} aria-labelledby={activeTabId}>
        <SettingsPageContext value={page}>
          {isFull ? (
            children
          ) : (
            <SettingsColumn name={`${title} ${active?.id}`}>{children}</SettingsColumn>
          )}
        </SettingsPageContext>
      </Panel>
    </section>
  )
}

const Panel = (attributes: ComponentProps<'div'>) => (
  <div {...attributes} ref={useKeptFocus()} className="page-sheet settings-panel" role="tabpanel" />
)

/** Where settings are read: one column, so that no title moves from section to section. */
export function SettingsColumn({ name, children }: { name: string; children: ReactNode }) {
  const scroller = useRef<HTMLDivElement>(null)
  useKeptScroll(scroller, name)
  return (
    <div ref={scroller} className="settings-scroll">
      <div className="settings-column">{children}</div>
    </div>
  )
}
