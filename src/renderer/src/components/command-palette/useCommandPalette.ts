/*
 * Holds whether the palette is open; `open` and `close` stay identical across renders.
 */
import { useCallback, useState } from 'react'

export function useCommandPalette() {
  const [isOpen, setIsOpen] = useState(false)
  return {
    isOpen,
    open: useCallback(() => setIsOpen(true), []),
    close: useCallback(() => setIsOpen(false), []),
  }
}
