/** Lets people write on: browsers put the caret before the text of a field that has just appeared. */
export function focusAtEnd(field: HTMLTextAreaElement | null, options?: FocusOptions): void {
  field?.focus(options)
  field?.setSelectionRange(field.value.length, field.value.length)
}
