import { latest } from '@shared/async/latest'
import type { Clock } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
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

/** A line that is not over goes on in the last part, unless it is so long that nobody sees where it is cut. */
function addText(parts: readonly string[], added: string): string[] {
  const open = (parts.at(-1) ?? '') + added
  const end = open.length > LONGEST_OPEN_PART ? open.length : open.lastIndexOf('\n') + 1
  return [...parts.slice(0, -1), ...(end > 0 ? [open.slice(0, end)] : []), open.slice(end)]
}

/** Reads a large file part by part. What was read stays, whatever happens to the rest. */
export function createInputReading(host: InputReadingHost): InputReading {
  const { api, clock, file, runId } = host
  const store = createStore<InputReadingState>()(() => ({
    parts: [],
    offset: 0,
    status: 'loading',
  }))
  const attempts = latest()

  async function readPage(signal: AbortSignal) {
    try {
      return await api.inputPage(runId, file, store.getState().offset, signal)
    } catch (failure) {
      if (!signal.aborted) store.setState({ status: 'error' })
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
      const parts = addText(store.getState().parts, content)
      store.setState({ parts, offset: next_offset, status: has_more ? 'loading' : 'ready' })
      if (!has_more) return
    }
  }

  function resume() {
    const signal = attempts()
    store.setState({ status: 'loading' })
    readRest(signal).catch((failure: unknown) => {
      if (isInputExpired(failure) && !signal.aborted) store.setState({ status: 'expired' })
    })
  }

  return {
    store,
    resume,
    pause() {
      attempts.abort()
      store.setState({ status: 'paused' })
    },
    start() {
      resume()
      return () => attempts.abort()
    },
  }
}
