import type { MouseEvent } from 'react'

export interface Pressable {
  /** Why it can't be pressed, and what to do next, in one short sentence. */
  disabled?: string | false | null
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
 * The attributes of a control that may be impossible to press, to stand behind its others. It keeps the focus, so that
 * the keyboard and screen readers find it and its reason. `Tooltips` shows that.
 */
export function pressable({ disabled, waiting }: Pressable) {
  if (!disabled) return waiting ? UNPRESSABLE : undefined
  return { ...UNPRESSABLE, 'aria-description': disabled, 'aria-describedby': undefined }
}
