import { offerFocus } from '../lib/offerFocus'

/**
 * Goes on at the target when the focus was lost with a control that was removed or disabled, or is in one that
 * is `leaving`. People who have moved on stay where they are.
 */
export function recoverFocus(target: Element | null | undefined, leaving?: Element | null): void {
  const { activeElement } = document
  const isLost = activeElement === document.body || leaving?.contains(activeElement)
  if (!isLost || !(target instanceof HTMLElement)) return
  // A whole area that takes the focus need not be scrolled into view.
  offerFocus(target, () => target.focus({ preventScroll: target.tabIndex < 0 }))
}
