import { takesText } from './takesText'
import { usesTouch } from './usesTouch'

/** Brings the focus to where people go on. On a phone they tap fields themselves: the keyboard would cover what they read. */
export function offerFocus<Target extends HTMLElement>(
  target: Target | null,
  focus = (offered: Target) => offered.focus(),
): void {
  if (target && !(takesText(target) && usesTouch())) focus(target)
}
