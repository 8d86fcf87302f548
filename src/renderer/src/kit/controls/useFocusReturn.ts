import { useEffect, useEffectEvent, useState } from 'react'
import { recoverFocus } from './recoverFocus'

/**
 * Whatever closes takes the focus along with its own controls; this gives it back to where it was before.
 * `findAgain` looks for the opener where that may have been drawn anew.
 */
export function useFocusReturn(findAgain?: () => HTMLElement | null): void {
  const [opener] = useState(() => document.activeElement)
  const giveBack = useEffectEvent(() => {
    // What opens by itself may have covered whatever had the focus.
    const isGone = opener === document.body || opener?.isConnected === false
    recoverFocus(isGone ? findAgain?.() : opener)
  })
  useEffect(() => () => giveBack(), [])
}
