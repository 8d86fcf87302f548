import { type RefObject, useEffect, useEffectEvent } from 'react'

/** Listens, only while `active`, for a pointer press outside all of these elements. */
export function usePressOutside(
  active: boolean,
  inside: readonly RefObject<HTMLElement | null>[],
  onPress: () => void,
) {
  const handlePress = useEffectEvent((event: PointerEvent) => {
    const path = event.composedPath()
    if (!inside.some((ref) => ref.current && path.includes(ref.current))) onPress()
  })

  useEffect(() => {
    if (!active) return
    const listen = (event: PointerEvent) => handlePress(event)
    document.addEventListener('pointerdown', listen, true)
    return () => document.removeEventListener('pointerdown', listen, true)
  }, [active])
}
