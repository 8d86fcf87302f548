import { useCallback, useEffect, useRef, useState } from 'react'
import { watchPlace } from '../lib/watchPlace'
import { Button, type ButtonProps } from './Button'

/** A hand that is on its way to a button takes no longer. */
const NOTICED_AFTER_MS = 500

interface ConsentButtonProps extends Omit<ButtonProps, 'ref'> {
  ref?: (element: HTMLButtonElement | null) => void
  /** Everything that is agreed to, as a text that changes with each detail of it. */
  subject?: string
}

/**
 * Says yes to what stands beside it. Whenever the button or its subject has appeared, changed or moved, it
 * waits for a moment, so that nobody agrees to what they cannot have seen.
 */
export function ConsentButton({
  ref,
  subject = '',
  disabled,
  waiting,
  ...props
}: ConsentButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const hold = useCallback(
    (element: HTMLButtonElement | null) => {
      button.current = element
      ref?.(element)
    },
    [ref],
  )
  const [noticed, setNoticed] = useState<string | null>(null)
  useEffect(() => {
    let timer = setTimeout(notice, NOTICED_AFTER_MS)
    function notice() {
      setNoticed(subject)
    }
    const leave =
      button.current &&
      watchPlace(button.current, () => {
        clearTimeout(timer)
        timer = setTimeout(notice, NOTICED_AFTER_MS)
        setNoticed(null)
      })
    return () => {
      clearTimeout(timer)
      leave?.()
    }
  }, [subject])
  const isTooSoon = !disabled && noticed !== subject
  return <Button {...props} ref={hold} disabled={disabled} waiting={waiting || isTooSoon} />
}
