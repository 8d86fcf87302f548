import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect } from 'react'

const ROW = '.project-header, .conversation-row, .conversation-more'
/** What a row is there for; its tools stand beside it. */
const MAIN = '.project-toggle, .conversation-open, .conversation-more'
/** Whoever writes a name has keys of their own. */
const CONTROL = 'button:not(form *)'

/**
 * Makes the list of chats one stop for Tab, as the tree of files is. The arrow keys lead through its rows, and
 * to the tools of each.
 */
export function useRowKeys(list: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const { current } = list
    if (!current) return
    keepOneTabStop(current)
    const observer = new MutationObserver(() => keepOneTabStop(current))
    observer.observe(current, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [list])

  return {
    onFocus: ({ target, currentTarget }: FocusEvent) => keepOneTabStop(currentTarget, target),
    /** Whoever comes back begins with the row, not with one of its tools. */
    onBlur: ({ target, currentTarget }: FocusEvent) =>
      keepOneTabStop(currentTarget, target.closest(ROW)?.querySelector(MAIN)),

    onKeyDown(event: KeyboardEvent) {
      const { target, currentTarget: rows } = event
      if (event.ctrlKey || event.metaKey || event.altKey) return
      // An open menu is no part of the list.
      if (!(target instanceof HTMLElement) || !target.matches(CONTROL) || !rows.contains(target))
        return
      const pressed = controlPressedBy(event, target)
      const next = pressed ?? controlReachedBy(event.key, target, rows)
      if (!next) return
      event.preventDefault()
      if (pressed) next.click()
      else next.focus()
    },
  }
}

const controlsIn = (element: Element | null) => [
  ...(element?.querySelectorAll<HTMLElement>(CONTROL) ?? []),
]

function keepOneTabStop(list: Element, wanted?: Element | null) {
  const controls = controlsIn(list)
  const usable = controls.filter((control) => !control.matches(':disabled'))
  const stop =
    usable.find((control) => control === wanted) ??
    usable.find((control) => control.getAttribute('tabindex') === '0') ??
    usable.find((control) => control.matches('.conversation-open[aria-current]')) ??
    usable[0]
  for (const control of controls) control.tabIndex = control === stop ? 0 : -1
}

/** The folder that a key opens or closes, or the button of the row's menu. */
function controlPressedBy({ key, shiftKey }: KeyboardEvent, from: HTMLElement) {
  if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) {
    return from.closest(ROW)?.querySelector<HTMLElement>('[aria-haspopup="menu"]')
  }
  const isOpen = from.matches('.project-toggle') && from.getAttribute('aria-expanded') === 'true'
  const isClosed = from.matches('.project-toggle') && !isOpen
  return (key === 'ArrowRight' && isClosed) || (key === 'ArrowLeft' && isOpen) ? from : undefined
}

function controlReachedBy(key: string, from: HTMLElement, list: Element): HTMLElement | undefined {
  const row = from.closest(ROW)
  const tools = controlsIn(row)
  const place = tools.indexOf(from)
  if (key === 'ArrowRight') return tools[place + 1]
  if (key === 'ArrowLeft') {
    const folder = from.closest('.project-group')?.querySelector<HTMLElement>('.project-toggle')
    return tools[place - 1] ?? folder ?? undefined
  }
  // There the arrow opens the menu.
  if (from.matches('[aria-haspopup="menu"]')) return undefined
  const rows = controlsIn(list).filter((control) => control.matches(MAIN))
  const index = rows.findIndex((main) => main.closest(ROW) === row)
  if (key === 'ArrowDown') return rows[index + 1]
  if (key === 'ArrowUp') return rows[index - 1]
  if (key === 'Home') return rows[0]
  return key === 'End' ? rows.at(-1) : undefined
}
