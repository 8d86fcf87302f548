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
/** Sound that is only late arrives within this time. Silence for it would stand in the middle of a word. */
const LATE_MS = 1000

/** Both sides of a meeting and their mixture, on the disk as soon as they are heard. */
export interface SoundFiles {
  /** Returns what was written: silence may come before the sound. */
  append(side: Side, pcm: Int16Array): Int16Array
  /** Lets a side that says nothing follow; returns the silence that it got. */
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
    /** Nothing has come since this side was found to be behind. */
    isSilent: false,
    /** Since when the side is behind, and how far at least. */
    late: null as { since: number; gap: number } | null,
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
    if (clock.monotonic() - since <= LATE_MS) return 0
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
      sides[side].isSilent = false
      const sound = missing > 0 ? joinPcm([new Int16Array(missing), pcm]) : pcm
      write(side, sound)
      return sound
    },
    keepUp(side) {
      const gap = behind(side)
      if (gap <= MUTE_TOLERANCE) return null
      // What was said while the machine was too busy to listen is still on its way.
      if (!sides[side].isSilent) {
        sides[side].isSilent = true
        return null
      }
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
