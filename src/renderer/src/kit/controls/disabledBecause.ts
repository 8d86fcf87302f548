import type { MouseEvent } from 'react'

/** Why a control can't be pressed, and what to do next, in one short sentence. */
export type DisabledReason = string | boolean | null

export interface Pressable {
  /** The reason why it can't be pressed. */
  disabled?: DisabledReason
  /** It can't be pressed for what ends by itself in a moment, so it says nothing. */
  waiting?: boolean
}

/** What shows its reason. */
export const DISABLED = '[aria-disabled="true"][aria-description]'

function ignorePress(event: MouseEvent) {
  event.preventDefault()
  event.stopPropagation()
}

const UNPRESSABLE = { 'aria-disabled': true, onClick: ignorePress } as const

/**
 * The attributes of a control that can't be pressed, to stand behind its others. It keeps the focus, so that the
 * keyboard and screen readers find it and its reason. `TitleTooltips` shows that.
 */
export function disabledBecause(reason?: DisabledReason, isWaiting = false) {
  if (reason === true) return { disabled: true }
  if (reason) return { ...UNPRESSABLE, 'aria-description': reason, 'aria-describedby': undefined }
  return isWaiting ? UNPRESSABLE : undefined
}
