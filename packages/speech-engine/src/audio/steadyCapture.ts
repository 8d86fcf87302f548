import { createSerialQueue } from '@shared/async/queue'
import type { Clock } from '@shared/time/clock'
import { messageOf } from '../protocol/speechError'
import type { AudioSource, Capture, SoundSource } from './audioSource'

const RETRY_MS = 1000

/** A capture that comes back: devices go away, sound servers are restarted, machines sleep. */
export interface SteadyCapture {
  /** Builds the capture, also anew. Rejects when there is no sound, and keeps trying until it is stopped. */
  start(): Promise<void>
  stop(): Promise<void>
}

export interface SteadyCaptureDeps {
  audio: AudioSource
  clock: Clock
  source(): SoundSource
  onPcm(pcm: Int16Array): void
  /** Notes for the diagnostics, worded by whoever owns the capture. */
  notes: { built(ms: number): string; failed: string; lost: string }
}

export function createSteadyCapture(deps: SteadyCaptureDeps): SteadyCapture {
  const { audio, clock, notes } = deps
  const inOrder = createSerialQueue()
  const note = (text: string) => console.error(`[speech] ${text}`)
  let capture: Capture | null = null
  let isStopped = false
  let cancelRetry = () => {}

  async function build() {
    if (isStopped) return
    cancelRetry()
    const begun = clock.monotonic()
    let own: Capture | null = null
    let endedBy: string | null = null
    const rebuild = (reason: string) => {
      capture = null
      note(`${notes.lost}: ${reason}`)
      retry(0)
    }
    try {
      own = await audio.capture(deps.source(), {
        onPcm: deps.onPcm,
        onLost(reason) {
          endedBy = reason
          if (own !== null && capture === own) rebuild(reason)
        },
      })
      capture = own
      note(notes.built(Math.round(clock.monotonic() - begun)))
      // It was heard, and ended before anybody was told that it had begun.
      if (endedBy !== null) rebuild(endedBy)
    } catch (error) {
      note(`${notes.failed}: ${messageOf(error)}`)
      throw error
    }
  }

  function retry(afterMs: number) {
    cancelRetry()
    if (isStopped) return
    cancelRetry = clock.after(afterMs, () => {
      inOrder(build).catch(() => retry(RETRY_MS))
    })
  }

  async function end() {
    const own = capture
    capture = null
    await own?.stop()
  }

  return {
    async start() {
      try {
        await inOrder(async () => {
          await end()
          await build()
        })
      } catch (error) {
        retry(RETRY_MS)
        throw error
      }
    },
    async stop() {
      isStopped = true
      cancelRetry()
      await inOrder(end)
    },
  }
}
