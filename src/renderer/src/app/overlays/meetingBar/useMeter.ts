import { useEffect, useRef, useState } from 'react'
import { barHeights, follow, loudnessOf, SILENT_METER } from './meter'

/** Each picture of the bar costs the machine something, so it moves 20 times a second. */
const STEP_MS = 50
const FRAMES = 3

/** Heights of the meter's bars; it rests when nothing moves. */
export function useMeter(isRecording: boolean): readonly number[] {
  const rms = useRef(0)
  const loudness = useRef(0)
  const [heights, setHeights] = useState(SILENT_METER)

  useEffect(
    () =>
      window.meetingOverlay?.onLevel((level) => {
        rms.current = level
      }),
    [],
  )

  useEffect(() => {
    if (!isRecording) rms.current = 0
    const timer = setInterval(() => {
      const target = isRecording ? loudnessOf(rms.current) : 0
      loudness.current = follow(loudness.current, target, FRAMES)
      const next = barHeights(loudness.current, performance.now())
      setHeights((shown) => (next.every((height, place) => height === shown[place]) ? shown : next))
      if (!isRecording && loudness.current === 0) clearInterval(timer)
    }, STEP_MS)
    return () => clearInterval(timer)
  }, [isRecording])

  return heights
}
