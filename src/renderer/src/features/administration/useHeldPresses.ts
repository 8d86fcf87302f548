import { type MouseEvent, useEffect, useRef } from 'react'

/**
 * What somebody presses while their rights are read anew is pressed as soon as they are known. Typing goes on, and
 * dialogs can be closed.
 */
export function useHeldPresses(isWaiting: boolean) {
  const held = useRef<HTMLElement | null>(null)
  useEffect(() => {
    if (isWaiting) return
    const control = held.current
    held.current = null
    if (control?.isConnected) control.click()
  }, [isWaiting])

  return function holdPress(event: MouseEvent<HTMLElement>) {
    const { currentTarget, target } = event
    if (!isWaiting || !(target instanceof HTMLElement) || !currentTarget.contains(target)) return
    const control = target.closest<HTMLElement>(
      'button, a, [role="button"], input[type="checkbox"]',
    )
    if (!control) return
    event.preventDefault()
    event.stopPropagation()
    held.current = control
  }
}
