/*
 * Paints the glow on a canvas, once for a still mode and frame by frame while listening or
 * working. The loudness reaches the running loop through a ref, so a new level does not restart
 * the loop; only a new mode does.
 */
import { useEffect, useRef, useState } from 'react'
import { wantsLessMotion } from '@renderer/kit/lib/wantsLessMotion'
import { createNoise, drawGlow } from './drawGlow'

export type GlowMode = 'rest' | 'hover' | 'listening' | 'working'

interface FluidGlowProps {
  mode: GlowMode
  /** How loud somebody speaks, from 0 to 1. */
  level: number
}

const SIZE = 128
const STRENGTH: Record<GlowMode, number> = { rest: 0.75, hover: 1, listening: 1, working: 0.85 }

/** The light of the calendar's button. It moves only while the calendar listens or works. */
export function FluidGlow({ mode, level }: FluidGlowProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [noise] = useState(() => createNoise())
  const heard = useRef(0)
  useEffect(() => {
    heard.current = mode === 'listening' ? level : 0
  }, [mode, level])
  /** Where the movement stopped, so that it goes on from there. */
  const time = useRef(0)

  useEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    let voice = 0
    const draw = () =>
      drawGlow(context, SIZE, noise, { time: time.current, voice, strength: STRENGTH[mode] })
    // Paints once before the check below, so that still modes and people who want less motion get
    // a picture too.
    draw()
    if (wantsLessMotion() || mode === 'rest' || mode === 'hover') return

    let last = performance.now()
    function next(now: number) {
      // In seconds, held between 0 and 0.05. After a pause of ten seconds the glow moves on by
      // 0.05 instead of jumping, and a frame stamped before `last` counts as 0.
      const elapsed = Math.min(0.05, Math.max(0, now - last) / 1000)
      last = now
      // The voice rises faster than it fades. With 0.02 seconds elapsed it covers 32% of the gap
      // upwards, but 8% downwards.
      const speed = heard.current > voice ? 16 : 4
      voice += (heard.current - voice) * Math.min(1, elapsed * speed)
      time.current += elapsed * 0.4
      draw()
      request = requestAnimationFrame(next)
    }
    let request = requestAnimationFrame(next)
    return () => cancelAnimationFrame(request)
  }, [mode, noise])

  return <canvas ref={canvas} width={SIZE} height={SIZE} aria-hidden="true" />
}
