/** Tells whether somebody writes in this window. */
export interface WritingField {
  isFocused(): boolean
  /** Calls the listener whenever a field, or the window, is left. */
  onLeft(listener: () => void): void
}

const FIELDS = 'textarea, input, [contenteditable]'

export const writingFieldOf = (page: Document): WritingField => ({
  isFocused: () => page.hasFocus() && page.activeElement?.matches(FIELDS) === true,
  onLeft: (listener) => page.addEventListener('focusout', listener),
})
