import { takesText } from '@renderer/kit/lib/takesText'

/** Tells whether somebody writes in this window. */
export interface WritingField {
  isFocused(): boolean
  /** Calls the listener whenever a field, or the window, is left. */
  onLeft(listener: () => void): void
}

export const writingFieldOf = (page: Document): WritingField => ({
  isFocused: () => page.hasFocus() && takesText(page.activeElement),
  onLeft: (listener) => page.addEventListener('focusout', listener),
})
