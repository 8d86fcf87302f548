import { latest } from '@shared/async/latest'
import type { Clock } from '@shared/time/clock'
import { createFrameStore } from '@renderer/kit/lib/createFrameStore'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import {
  isInputExpired,
  type WorkflowInputFile,
} from '@renderer/services/loomwell/workflows/inputRequests'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'

export interface InputReadingState {
  /** The text so far, in parts that begin with a line of their own: each is drawn by itself. */
  readonly parts: readonly string[]
  /** How many bytes of the file they hold. */
  readonly offset: number
  readonly status: 'loading' | 'ready' | 'paused' | 'error' | 'expired'
}

export interface InputReading {
  readonly store: ReadableStore<InputReadingState>
  /** Reads from where it stopped. */
  resume(): void
  pause(): void
  /** Begins at once, and ends with the returned function. */
  start(): () => void
}

interface InputReadingHost {
  api: Pick<WorkflowWorkspaceApi, 'inputPage'>
  runId: string
  file: WorkflowInputFile
  clock: Clock
}

const LONGEST_OPEN_PART = 65_536
/** Each time, all that is in view is drawn anew. */
const SHOWN_EVERY_MS = 200

/** A line that is not over goes on in the last part, unless it is so long that nobody sees where it is cut. */
function addText(parts: readonly string[], added: string): string[] {
  const open = (parts.at(-1) ?? '') + added
  const end = open.length > LONGEST_OPEN_PART ? open.length : open.lastIndexOf('\n') + 1
  return [...parts.slice(0, -1), ...(end > 0 ? [open.slice(0, end)] : []), open.slice(end)]
}

/**
 * Reads a large file part by part. What was read stays, whatever happens to the rest. No part waits until those before
 * it are drawn, which takes longer than to read them.
 */
export function createInputReading(host: InputReadingHost): InputReading {
  const { api, clock, file, runId } = host
  const state = createFrameStore<InputReadingState>(
    { parts: [], offset: 0, status: 'loading' },
    (show) => clock.after(SHOWN_EVERY_MS, show),
  )
  const setStatus = (status: InputReadingState['status']) =>
    state.change((before) => ({ ...before, status }))
  const attempts = latest()

  async function readPage(signal: AbortSignal) {
    try {
      return await api.inputPage(runId, file, state.now().offset, signal)
    } catch (failure) {
      if (!signal.aborted) setStatus('error')
      throw failure
    }
  }

  async function readRest(signal: AbortSignal) {
    for (;;) {
      const { content, has_more, next_offset } = await readUntilAnswered(
        () => readPage(signal),
        signal,
        clock,
      )
      // Whoever has nothing to read yet does not wait.
      const isFirst = state.now().parts.length === 0
      const change = has_more && !isFirst ? state.changeSoon : state.change
      change(({ parts }) => ({
        parts: addText(parts, content),
        offset: next_offset,
        status: has_more ? 'loading' : 'ready',
      }))
      if (!has_more) return
    }
  }

  function resume() {
    const signal = attempts()
    setStatus('loading')
    readRest(signal).catch((failure: unknown) => {
      if (isInputExpired(failure) && !signal.aborted) setStatus('expired')
    })
  }

  return {
    store: state.store,
    resume,
    pause() {
      attempts.abort()
      setStatus('paused')
    },
    start() {
      resume()
      return () => attempts.abort()
    },
  }
}
