import type { MicrophoneStatus } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'

/** A microphone without sound for this long does not respond. After the same time again it is reopened. */
const STALL_MS = 3000

export interface MicrophoneWatchDeps {
  clock: Clock
  onStatusChanged(): void
  onStalled(): void
  /** Lets the engine open the microphone again. */
  reconnect(recordingId: string): Promise<unknown>
}

/** Follows the microphone of the meeting that is being recorded. */
export interface MicrophoneWatch {
  begin(id: string): void
  /** The engine has confirmed that it records. */
  confirm(id: string): void
  /** `count` is how often the microphone has delivered sound. */
  noteCallbacks(id: string, count: unknown): void
  /** Undefined as long as it is heard. */
  status(id: string): MicrophoneStatus | undefined
  retry(id: string): Promise<void>
  /** Ends the watch; tells whether the microphone is in the recording. */
  finish(id: string): 'ok' | 'none'
  clear(): void
}

interface Watch {
  id: string
  count: number
  isConfirmed: boolean
  isRetrying: boolean
  status: MicrophoneStatus | undefined
}

export function createMicrophoneWatch(deps: MicrophoneWatchDeps): MicrophoneWatch {
  const { clock, onStatusChanged } = deps
  let watch: Watch | null = null
  let cancelTimer = () => {}
  const watchOf = (id: string) => (watch?.id === id ? watch : null)

  function clear() {
    cancelTimer()
    watch = null
  }

  function waitForSound() {
    cancelTimer()
    cancelTimer = clock.after(STALL_MS, () => {
      if (!watch || watch.status === 'not-responding') return
      const { id } = watch
      watch.status = 'not-responding'
      cancelTimer = clock.after(STALL_MS, () => {
        retry(id).catch((error) =>
          console.warn('[meetingRecorder] the microphone could not be reopened', error),
        )
      })
      deps.onStalled()
      onStatusChanged()
    })
  }

  async function retry(id: string) {
    const stalled = watchOf(id)
    if (!stalled?.isConfirmed || stalled.status !== 'not-responding' || stalled.isRetrying) return
    cancelTimer()
    stalled.isRetrying = true
    try {
      await deps.reconnect(id)
    } finally {
      stalled.isRetrying = false
    }
  }

  return {
    begin(id) {
      clear()
      watch = { id, count: 0, isConfirmed: false, isRetrying: false, status: 'starting' }
    },
    confirm(id) {
      const started = watchOf(id)
      if (!started) return
      started.isConfirmed = true
      waitForSound()
    },
    noteCallbacks(id, count) {
      const heard = watchOf(id)
      if (!heard || !Number.isFinite(count) || Number(count) <= heard.count) return
      heard.count = Number(count)
      waitForSound()
      if (!heard.status) return
      heard.status = undefined
      onStatusChanged()
    },
    status: (id) => watchOf(id)?.status,
    retry,
    finish(id) {
      const finished = watchOf(id)
      clear()
      return finished && (finished.isConfirmed || finished.count > 0) ? 'ok' : 'none'
    },
    clear,
  }
}
