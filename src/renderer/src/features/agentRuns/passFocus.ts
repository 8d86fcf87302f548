/** For people whose control has done its work and goes. Those who have moved on stay where they are. */
export function passFocus(from: HTMLElement | null, to: HTMLElement | null): void {
  const { activeElement } = document
  if (activeElement === document.body || from?.contains(activeElement)) to?.focus()
}
