/** Whether keys write into this element: they are not for shortcuts, and the focus is not to be taken from it. */
export const takesText = (element: EventTarget | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  (element.isContentEditable || element.matches('input, textarea, select'))
