import { useEffect, useState } from 'react'
import { nextFrame } from '@renderer/kit/lib/nextFrame'

const PER_FRAME = 5

/** How many of the older messages are drawn by now: a few more with each frame, until all are there. */
export function useDrawnCount(total: number): number {
  const [drawn, setDrawn] = useState(0)
  useEffect(
    () =>
      drawn < total
        ? nextFrame(() => setDrawn((now) => Math.min(total, now + PER_FRAME)))
        : undefined,
    [drawn, total],
  )
  return Math.min(drawn, total)
}
