/*
 * Runs one engine child process and speaks JSON lines with it. A request is stored under its id
 * and written to stdin; the stdout line with the same id settles it, while a line without an id is
 * passed on as an event. Stderr lines go to the diagnostics and the console. A spawn failure, an
 * exit or a recycle all lead to one ending that rejects what is still waiting and then tells the
 * owner.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { isRecord, parseJson } from '@shared/json/records'
import type { SpeechEvent, SpeechRequestLine } from '@shared/speechProtocol'
import type { Clock } from '@shared/time/clock'
import { readEngineError } from './errors'
import type { RecordingDiagnostics } from './recordingDiagnostics'

const RECYCLE_EXIT_TIMEOUT_MS = 2000

/** One run of the speech engine, with the requests that were written to it. */
export interface EngineProcess {
  /**
   * False as soon as a kill signal was sent, even if the process has not exited yet.
   */
  isUsable(): boolean
  hasPending(): boolean
  /**
   * Without a positive `timeoutMs`, the promise stays open until an answer, a failed write or the
   * end of the process.
   */
  request(line: SpeechRequestLine, timeoutMs?: number): Promise<unknown>
  /** Lets the engine end what it does. */
  terminate(): void
  /** Ends it at once, and resolves when it is gone or does not go. */
  recycle(): Promise<void>
}

export interface EngineProcessDeps {
  program: string
  modelDirectory: string
  generation: number
  diagnostics: RecordingDiagnostics
  clock: Clock
  onEvent(event: SpeechEvent): void
  /** Called once. */
  onEnded(): void
}

interface Pending {
  resolve(result: unknown): void
  reject(error: Error): void
}

export function createEngineProcess(deps: EngineProcessDeps): EngineProcess {
  const { program, modelDirectory, generation, diagnostics, clock } = deps
  console.log(`[transcription] spawning ${program} --model-dir ${modelDirectory}`)
  const child = spawn(process.execPath, [program, '--model-dir', modelDirectory], {
    stdio: ['pipe', 'pipe', 'pipe'],
  })
  const context = { sidecarPid: child.pid ?? null, sidecarGeneration: generation }
  diagnostics.lifecycle('sidecar-spawn', { ...context })
  const pending = new Map<string, Pending>()
  let isOver = false
  let isReplaced = false

  // Reached from several events, so the flag lets only the first reason count. Rejecting an entry
  // also deletes it from `pending`, which a Map allows during iteration.
  function end(reason: string) {
    if (isOver) return
    isOver = true
    for (const { reject } of pending.values()) reject(new Error(reason))
    deps.onEnded()
  }

  function read(line: string) {
    const message = parseJson(line)
    // After a recycle begins, output of the old process is dropped, so its open requests are
    // rejected by `end` instead of answered.
    if (isReplaced || !isRecord(message)) return
    if (message.id === undefined) {
      if (typeof message.event === 'string') deps.onEvent(message as SpeechEvent)
      return
    }
    // An answer to a request that already timed out finds no entry here and is ignored.
    const request = pending.get(String(message.id))
    if (message.ok === true) request?.resolve(message.result)
    else request?.reject(readEngineError(message.error))
  }

  createInterface({ input: child.stdout }).on('line', read)
  createInterface({ input: child.stderr }).on('line', (line) => {
    diagnostics.nativeMessage(line, context)
    console.error(`[transcription-core] ${line.trim()}`)
  })
  // Each write reports its own failure; without a listener a broken pipe would end the program.
  child.stdin.on('error', () => {})
  child.on('error', (error) => {
    // With a pid the process did start, so this error concerns something else, such as a failed
    // kill, and `exit` reports the real end.
    if (child.pid !== undefined) return
    diagnostics.lifecycle('sidecar-error')
    console.error(`[transcription] spawn error: ${error.message}`)
    end(`transcription-core could not be started: ${error.message}`)
  })
  child.on('exit', (code, signal) => {
    diagnostics.lifecycle('sidecar-exit', {
      ...context,
      exitCode: code,
      signalled: signal !== null,
    })
    console.log(`[transcription] core exited code=${code} signal=${signal}`)
    end('transcription-core process exited')
  })

  // A process ended by a signal has no exit code, so both fields are needed.
  const hasExited = () => child.exitCode !== null || child.signalCode !== null

  return {
    isUsable: () => !isOver && !child.killed && !hasExited() && child.stdin.writable,
    hasPending: () => pending.size > 0,

    request: (line, timeoutMs) =>
      new Promise((resolve, reject) => {
        // Runs before either outcome is passed on, so a settled request no longer counts as
        // pending and its timer cannot fire later.
        const settle = () => {
          pending.delete(line.id)
          cancelTimer?.()
        }
        const entry: Pending = {
          resolve(result) {
            settle()
            resolve(result)
          },
          reject(error) {
            settle()
            reject(error)
          },
        }
        const cancelTimer =
          timeoutMs && timeoutMs > 0
            ? clock.after(timeoutMs, () =>
                entry.reject(new Error(`transcription-core request '${line.type}' timed out`)),
              )
            : null
        // Stored before the write, so that an answer or a write error finds the entry.
        pending.set(line.id, entry)
        child.stdin.write(`${JSON.stringify(line)}\n`, (error) => {
          if (error) entry.reject(error)
        })
      }),

    terminate: () => void child.kill(),

    async recycle() {
      isReplaced = true
      diagnostics.lifecycle('sidecar-recycle', { ...context })
      if (!hasExited()) {
        // The listener is attached before the kill, so the exit cannot slip by unheard.
        const exit = once(child, 'exit')
        child.kill('SIGKILL')
        await new Promise<void>((resolve) => {
          // Whichever comes first, the exit or 2000 ms, lets the recycle go on; a process that
          // refuses to die cannot block it.
          const cancel = clock.after(RECYCLE_EXIT_TIMEOUT_MS, resolve)
          void exit.finally(() => {
            cancel()
            resolve()
          })
        })
      }
      diagnostics.lifecycle('sidecar-recycle-finished', { ...context, exited: hasExited() })
      // Does nothing if the exit was already handled; after a time-out it is what rejects the
      // remaining requests.
      end('transcription-core process exited')
    },
  }
}
