import { type RefObject, useEffect, useRef } from 'react'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'

/** Takes the focus when it went with a control that this change has removed. */
export function useLostFocus(target: RefObject<HTMLElement | null>, change: string | number): void {
  const before = useRef(change)
  useEffect(() => {
    if (before.current === change) return
    before.current = change
    recoverFocus(target.current)
  }, [target, change])
}
