import { useEffect, useEffectEvent, useState } from 'react'

/**
 * Whatever closes takes the focus along with its own controls; this gives it back to where it was before.
 * `findAgain` looks for the opener where that may have been drawn anew.
 */
export function useFocusReturn(findAgain?: () => HTMLElement | null): void {
  const [opener] = useState(() => document.activeElement)
  const giveBack = useEffectEvent(() => {
    if (document.activeElement !== document.body) return
    // What opens by itself may have covered whatever had the focus.
    if (opener === document.body || opener?.isConnected === false) findAgain?.()?.focus()
    else if (opener instanceof HTMLElement) opener.focus()
  })
  useEffect(() => () => giveBack(), [])
}
