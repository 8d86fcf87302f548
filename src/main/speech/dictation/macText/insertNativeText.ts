import { sleep, type Clock } from '@shared/time/clock'
import type { MacTextBackend, NativeTextTarget } from './macTextBackend'
import { nativeTextChunks } from './textChunks'

const CHUNK_INTERVAL_MS = 5
const LONGEST_MODIFIER_WAIT_MS = 1000
const MODIFIER_POLL_MS = 20

export interface NativeTextRequest {
  text: string
  /** The program that was in front when the text was ready. */
  target: NativeTextTarget
  /** Shared between threads: anything but 0 means stop. */
  cancellation: Int32Array
  /** Times of the clock: the first characters by then, the last by then. */
  startBy: number
  deadline: number
}

/** Types the text, and stops at once when it could go astray. What was typed until then stays. */
export async function insertNativeText(
  { text, target, cancellation, startBy, deadline }: NativeTextRequest,
  backend: MacTextBackend,
  clock: Clock,
): Promise<void> {
  const chunks = nativeTextChunks(text)
  const isCancelled = () => Atomics.load(cancellation, 0) !== 0
  const isOver = () => clock.now() >= deadline

  function ensureCurrent() {
    if (isCancelled()) throw new Error('Text insertion cancelled.')
    if (isOver()) throw new Error('Text insertion timed out.')
    if (!isSameProgram(backend.foreground(), target)) {
      throw new Error('The focused application changed during text insertion.')
    }
    // Asking for the program in front takes its time.
    if (isCancelled() || isOver()) throw new Error('Text insertion cancelled or timed out.')
  }
  function ensureInTime() {
    if (clock.now() >= startBy) {
      throw new Error('Text insertion expired before it could start.')
    }
  }

  ensureInTime()
  ensureCurrent()
  if (!backend.canPost()) throw new Error('Text insertion requires Accessibility permission.')

  const releasedBy = Math.min(startBy, clock.now() + LONGEST_MODIFIER_WAIT_MS)
  while (backend.modifiersDown()) {
    ensureCurrent()
    if (clock.now() >= releasedBy) {
      throw new Error('Release the modifier keys before inserting text.')
    }
    await sleep(clock, MODIFIER_POLL_MS)
  }

  for (const [index, chunk] of chunks.entries()) {
    if (index > 0) await sleep(clock, CHUNK_INTERVAL_MS)
    ensureCurrent()
    if (index === 0) ensureInTime()
    if (backend.modifiersDown()) {
      throw new Error('A modifier key was pressed during text insertion.')
    }
    backend.post(chunk, target)
  }
}

const isSameProgram = (one: NativeTextTarget, other: NativeTextTarget) =>
  one.pid === other.pid && one.psn[0] === other.psn[0] && one.psn[1] === other.psn[1]
