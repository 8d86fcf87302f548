import { X } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useId, useRef } from 'react'
import { classNames } from './classNames'
import { IconButton } from './IconButton'
import { itemReachedBy } from './rovingFocus'
import './Tabs.css'

export interface TabItem<Value extends string = string> {
  value: Value
  label: ReactNode
  title?: string
  icon?: ReactNode
  close?: { label: string; onClose: () => void }
}

export interface TabsProps<Value extends string = string> {
  label: string
  items: readonly TabItem<Value>[]
  value: Value
  onChange: (value: Value) => void
  /** Stands beside the tabs. */
  trailing?: ReactNode
  /** Stands at the end of the bar. */
  actions?: ReactNode
  /** `workspace` shows no tabs where there is only one. */
  variant?: 'underline' | 'workspace'
  className?: string
  /** The panels of all tabs are among the children, which hide those that are not selected. */
  keepsPanels?: boolean
  /** The panel of the selected tab. */
  children?: ReactNode
}

export function Tabs<Value extends string>({
  label,
  items,
  value,
  onChange,
  trailing,
  actions,
  variant = 'underline',
  className,
  keepsPanels = false,
  children,
}: TabsProps<Value>) {
  const id = useId()
  const panel = useRef<HTMLDivElement>(null)
  const hasTabs = variant === 'underline' || items.length > 1
  // By position: a value may hold characters that an id may not.
  const tabId = (tab: Value) => `${id}-tab-${items.findIndex((item) => item.value === tab)}`

  function focusTab(tab: Value | undefined) {
    if (tab !== undefined) document.getElementById(tabId(tab))?.focus()
  }

  function close(item: TabItem<Value>, by: 'key' | 'button') {
    const tabsDisappear = variant === 'workspace' && items.length <= 2
    const selectedStays = by === 'button' && item.value !== value
    item.close?.onClose()
    if (tabsDisappear) panel.current?.focus()
    else if (selectedStays) focusTab(value)
    else focusTab(items.find((other) => other !== item)?.value)
  }

  function handleKey(event: KeyboardEvent, item: TabItem<Value>) {
    const next = itemReachedBy(event, items, item, 'horizontal')
    if (next) {
      onChange(next.value)
      focusTab(next.value)
    } else if (event.key === 'Delete' && item.close) {
      close(item, 'key')
    } else return
    event.preventDefault()
  }

  return (
    <div className={classNames('tabs', `tabs--${variant}`, className)}>
      {(hasTabs || trailing || actions) && (
        <div className="tabs-bar">
          {hasTabs && (
            <div className="tabs-list" role="tablist" aria-label={label}>
              {items.map((item) => (
                <div key={item.value} className="tabs-tab-frame" role="presentation">
                  <button
                    type="button"
                    id={tabId(item.value)}
                    className="tabs-tab"
                    role="tab"
                    aria-selected={item.value === value}
                    aria-controls={`${id}-panel`}
                    aria-keyshortcuts={item.close && 'Delete'}
                    tabIndex={item.value === value ? 0 : -1}
                    title={item.title}
                    onClick={() => onChange(item.value)}
                    onKeyDown={(event) => handleKey(event, item)}
                  >
                    {item.icon}
                    <span className="tabs-tab-label">{item.label}</span>
                  </button>
                  {item.close && (
                    <IconButton
                      className="tabs-tab-close"
                      variant="borderless"
                      size={20}
                      tabIndex={-1}
                      aria-label={item.close.label}
                      onClick={() => close(item, 'button')}
                    >
                      <X />
                    </IconButton>
                  )}
                </div>
              ))}
            </div>
          )}
          {trailing}
          {actions && <div className="tabs-actions">{actions}</div>}
        </div>
      )}
      <div
        // A text begins at its top, wherever the text of the other tab was scrolled to.
        key={variant === 'underline' && !keepsPanels ? value : undefined}
        ref={panel}
        id={`${id}-panel`}
        className="tabs-panel"
        role={hasTabs ? 'tabpanel' : undefined}
        aria-labelledby={hasTabs ? tabId(value) : undefined}
        // Without tabs it is the page itself, where the focus has better places to go.
        tabIndex={hasTabs ? 0 : -1}
      >
        {children}
      </div>
    </div>
  )
}
