import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Clock } from '@shared/time/clock'
import { joinPcm, SAMPLES_PER_MS } from '../audio/pcm'
import { createWavWriter } from './wavFile'
import { channelPath } from './transcription'

export type Side = 'me' | 'them'

/** A side that is further behind than this gets silence, so that both stay in step. */
const TOLERANCE = 250 * SAMPLES_PER_MS
const MUTE_TOLERANCE = 1500 * SAMPLES_PER_MS
/** Some sound servers deliver two seconds at once. */
const MISSES = 3
/** Sound that is only late arrives within this time. Silence for it would stand in the middle of a word. */
const LATE_MS = 1000
/** Who speaks then is not interrupted before this time is over. */
const PAUSE_LIMIT_MS = 10_000
/** Nobody says a word as softly as this, or holds still for as long within one. */
const SOFT = 500
const PAUSE = 300 * SAMPLES_PER_MS

/** Both sides of a meeting and their mixture, on the disk as soon as they are heard. */
export interface SoundFiles {
  /** Returns what was written: silence may come before the sound. */
  append(side: Side, pcm: Int16Array): Int16Array
  /** Lets a side that says nothing follow; returns the silence that it got. To be called every second. */
  keepUp(side: Side): Int16Array | null
  close(): void
}

export function createSoundFiles(dir: string, clock: Clock): SoundFiles {
  /** A recording begins with its first sound. */
  let begun: number | null = null
  mkdirSync(join(dir, 'audio'), { recursive: true, mode: 0o700 })
  const create = (side: Side) => ({
    file: createWavWriter(channelPath(dir, side)),
    unmixed: [] as Int16Array[],
    isMute: true,
    /** How often this side was found to be behind since something has come. */
    misses: 0,
    /** Since when the side is behind, and how far at least. */
    late: null as { since: number; gap: number } | null,
    /** For how many samples nobody has spoken. */
    quiet: PAUSE,
  })
  const sides = { me: create('me'), them: create('them') }
  const mixed = createWavWriter(channelPath(dir, 'mixed'))

  function behind(side: Side) {
    const elapsedMs = begun === null ? 0 : clock.monotonic() - begun
    return Math.round(elapsedMs * SAMPLES_PER_MS) - sides[side].file.length
  }

  /** How much sound never came. Only before its first sound a side is known to have said nothing. */
  function missingBefore(side: Side, pcm: Int16Array): number {
    const own = sides[side]
    const gap = behind(side) - pcm.length
    if (gap <= TOLERANCE) {
      own.late = null
      return 0
    }
    if (own.isMute) return gap
    const { since, gap: least } = own.late ?? { since: clock.monotonic(), gap }
    own.late = { since, gap: Math.min(gap, least) }
    const lateMs = clock.monotonic() - since
    if (lateMs <= LATE_MS || (own.quiet < PAUSE && lateMs <= PAUSE_LIMIT_MS)) return 0
    const missing = own.late.gap
    own.late = null
    return missing
  }

  function write(side: Side, pcm: Int16Array) {
    sides[side].file.append(pcm)
    sides[side].unmixed.push(pcm)
    mix()
  }

  /** As far as both sides have come. */
  function mix(isLast = false) {
    const me = joinPcm(sides.me.unmixed)
    const them = joinPcm(sides.them.unmixed)
    const length = (isLast ? Math.max : Math.min)(me.length, them.length)
    if (length > 0) {
      mixed.append(
        Int16Array.from({ length }, (_, at) =>
          Math.max(-32_768, Math.min(32_767, (me[at] ?? 0) + (them[at] ?? 0))),
        ),
      )
    }
    sides.me.unmixed = [me.subarray(length)]
    sides.them.unmixed = [them.subarray(length)]
  }

  return {
    append(side, pcm) {
      begun ??= clock.monotonic()
      const missing = missingBefore(side, pcm)
      sides[side].isMute = false
      sides[side].misses = 0
      const isSpoken = pcm.some((sample) => Math.abs(sample) > SOFT)
      sides[side].quiet = isSpoken ? 0 : sides[side].quiet + pcm.length
      const sound = missing > 0 ? joinPcm([new Int16Array(missing), pcm]) : pcm
      write(side, sound)
      return sound
    },
    keepUp(side) {
      const own = sides[side]
      const gap = behind(side)
      if (gap <= MUTE_TOLERANCE) return null
      own.misses += 1
      // What was said while the machine was too busy to listen is still on its way.
      if (!own.isMute && own.misses < MISSES) return null
      const silence = new Int16Array(gap)
      write(side, silence)
      return silence
    },
    close() {
      try {
        mix(true)
      } catch {
        // The disk is full. Both sides are there; only the end of their mixture is missing.
      }
      for (const file of [mixed, sides.me.file, sides.them.file]) file.close()
      for (const side of ['me', 'them'] as const) {
        if (sides[side].isMute) rmSync(channelPath(dir, side), { force: true })
      }
    },
  }
}
