import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef, useState } from 'react'

/**
 * In a narrow window the days and calendars make room for the events: they lie over them once somebody asks. The
 * stylesheet knows what is narrow; elsewhere nothing of this can be seen.
 */
export function useFoldedSide() {
  const panel = useRef<HTMLElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  useLayoutEffect(() => {
    if (isOpen) panel.current?.focus()
  }, [isOpen])

  function close() {
    if (!isOpen) return
    button.current?.focus()
    setIsOpen(false)
  }
  return {
    isOpen,
    panel,
    button,
    toggle: () => setIsOpen(!isOpen),
    close,
    closeByKey(event: KeyboardEvent) {
      if (!isOpen || event.key !== 'Escape' || event.defaultPrevented) return
      event.preventDefault()
      close()
    },
    closeByPress({ target }: PointerEvent) {
      if (target instanceof Node && !button.current?.contains(target)) setIsOpen(false)
    },
  }
}

export type FoldedSide = ReturnType<typeof useFoldedSide>
