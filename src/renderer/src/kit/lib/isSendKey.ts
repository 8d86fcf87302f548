import type { KeyboardEvent } from 'react'
import { isComposing } from './isComposing'
import { usesTouch } from './usesTouch'

/** Whether a key sends the message in a field with a button for that. On a phone, Enter alone has to begin new lines. */
export function isSendKey(event: KeyboardEvent): boolean {
  if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return false
  return event.ctrlKey || event.metaKey || !usesTouch()
}
