/** Puts a text on the clipboard, and fails when it cannot. */
export async function copyText(text: string): Promise<void> {
  // Browsers offer it only to pages that were loaded securely.
  const { clipboard }: { clipboard?: Clipboard } = navigator
  if (clipboard) await clipboard.writeText(text)
  else if (!copyBySelection(text)) throw new Error('Copy command failed.')
}

function copyBySelection(text: string): boolean {
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.style.cssText = 'position: fixed; opacity: 0'
  // An open dialog takes the focus back from everything outside it.
  const place = focused?.closest('[role="dialog"]') ?? document.body
  place.append(field)
  field.focus()
  field.select()
  const hasCopied = document.execCommand('copy')
  field.remove()
  if (focused instanceof HTMLElement) focused.focus()
  return hasCopied
}
