/** The click that asks for a document; with Ctrl or Cmd held it opens a window of its own. */
export type OpenClick = Pick<MouseEvent, 'metaKey' | 'ctrlKey' | 'preventDefault'>

/** Shows a document in a window of its own; absent where no further window can be opened. */
export type DocumentWindowOpener = (path: string) => void

/** What counts of a click, for those who decide only after a wait. */
export const snapshotDocumentOpenClickEvent = (event: OpenClick): OpenClick => ({
  metaKey: event.metaKey,
  ctrlKey: event.ctrlKey,
  preventDefault: () => event.preventDefault(),
})

export const isDocumentWindowModifierClick = (
  event: OpenClick | undefined,
  openWindow: DocumentWindowOpener | undefined,
): boolean => Boolean(openWindow && (event?.metaKey || event?.ctrlKey))

/** Opens the window that a click asks for; false when it asks for none, and the caller goes on as usual. */
export function openDocumentInWindowOnModifierClick(
  event: OpenClick | undefined,
  path: string,
  openWindow: DocumentWindowOpener | undefined,
): boolean {
  if (!isDocumentWindowModifierClick(event, openWindow)) return false
  event?.preventDefault()
  openWindow?.(path)
  return true
}
