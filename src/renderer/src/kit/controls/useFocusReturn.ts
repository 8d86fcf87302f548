import { useEffect, useState } from 'react'

/** Whatever closes takes the focus along with its own controls; this gives it back to where it was before. */
export function useFocusReturn(): void {
  const [opener] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      const isLost = document.activeElement === document.body
      if (isLost && opener instanceof HTMLElement) opener.focus()
    },
    [opener],
  )
}
