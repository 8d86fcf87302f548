/*
 * Keeps the speech model in a child process and hands out utterances whose sound and questions
 * travel there as messages. Each open utterance stores the sound it was fed and its unanswered
 * calls, so a new process can be told everything again after a crash. The process starts on the
 * first need and is killed once no utterance has been open for the idle time.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { Clock } from '@shared/time/clock'
import { SpeechError } from '../protocol/speechError'
import type { ModelFiles, Recogniser, Utterance } from './recogniser'
import type { FromWorker, ToWorker } from './workerMessages'

/** Built beside the engine. */
const WORKER = fileURLToPath(new URL('recogniser.js', import.meta.url))
/** A model that nobody needs leaves the memory after this time. */
const IDLE_MS = 5 * 60_000
/**
 * Counted for each utterance. After the first crash it has 1, which is below 2, so it is replayed;
 * after the second it has 2 and its calls are rejected. Sound that brings the model down thus
 * cannot restart it forever.
 */
const MOST_CRASHES = 2

interface Call {
  action: 'partial' | 'end'
  resolve(text: string): void
  reject(error: Error): void
}

/** Everything that an utterance heard, so that a new process can hear it again. */
interface OpenUtterance {
  heard: Int16Array[]
  calls: Map<number, Call>
  crashes: number
}

export function createRecogniser(files: ModelFiles, clock: Clock): Recogniser {
  const open = new Map<number, OpenUtterance>()
  // Numbers utterances and calls alike, so a call number is unique across utterances and `hear`
  // can find its owner by that number alone.
  let count = 0
  let worker: { child: ChildProcess; loaded: Promise<void> } | null = null
  let cancelIdle = () => {}

  function close() {
    cancelIdle()
    worker?.child.kill()
    // Cleared before the exit is reported, so `recover` sees that this child is no longer current
    // and does not replay.
    worker = null
  }

  function restIfIdle() {
    cancelIdle()
    if (open.size === 0 && worker) cancelIdle = clock.after(IDLE_MS, close)
  }

  function ensureWorker() {
    worker ??= start()
    restIfIdle()
    return worker
  }

  function start() {
    const child = fork(WORKER, [JSON.stringify(files)], {
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    })
    const loaded = new Promise<void>((resolve, reject) => {
      const fail = (message: string) => reject(new SpeechError(message, 'model-failed'))
      child.on('message', (message: FromWorker) => {
        if (message.event === 'loaded') resolve()
        else if (message.event === 'failed') {
          fail(message.message)
          child.kill()
        } else hear(message)
      })
      child.on('error', (error) => fail(error.message))
      child.on('exit', () => {
        // Without effect once the model has loaded, because a settled promise ignores later
        // rejections.
        fail('The speech model cannot be loaded.')
        recover(child)
      })
    })
    // An utterance can start the process without anyone waiting for `load`. This handler keeps a
    // failure from being an unhandled rejection, while callers of `load` still receive it.
    loaded.catch(() => undefined)
    return { child, loaded }
  }

  function hear(message: Extract<FromWorker, { call: number }>) {
    for (const [id, { calls }] of open) {
      const call = calls.get(message.call)
      if (!call) continue
      calls.delete(message.call)
      // An answered or refused `end` closes the utterance and frees its sound; a `partial` leaves
      // it open.
      if (call.action === 'end') forget(id)
      if (message.event === 'answer') call.resolve(message.text)
      else call.reject(new SpeechError(message.message, 'model-failed'))
    }
  }

  /** Native code can crash. Then a new process hears again what was not finished. */
  function recover(child: ChildProcess) {
    if (worker?.child !== child) return
    worker = null
    for (const [id, utterance] of open) {
      utterance.crashes += 1
      if (utterance.crashes < MOST_CRASHES) continue
      forget(id)
      for (const { reject } of utterance.calls.values()) {
        reject(new SpeechError('The speech model could not read this.', 'model-failed'))
      }
    }
    // Runs after the loop above, so given-up utterances are not replayed. Sound goes before the
    // questions, which would otherwise be answered from nothing. The first `send` starts the new
    // process; with nothing open, none is started.
    for (const [id, { heard, calls }] of open) {
      for (const pcm of heard) send({ action: 'feed', utterance: id, pcm })
      for (const [call, { action }] of calls) send({ action, utterance: id, call })
    }
  }

  const send = (message: ToWorker) => {
    // Whatever a dying process misses, the next one is told again.
    ensureWorker().child.send(message, () => {})
  }

  function forget(id: number) {
    open.delete(id)
    restIfIdle()
  }

  function utterance(): Utterance {
    const id = (count += 1)
    const own: OpenUtterance = { heard: [], calls: new Map(), crashes: 0 }
    open.set(id, own)
    ensureWorker()

    const ask = (action: Call['action']) =>
      new Promise<string>((resolve, reject) => {
        if (!open.has(id)) return reject(new SpeechError('This speech is over.', 'model-failed'))
        const call = (count += 1)
        own.calls.set(call, { action, resolve, reject })
        send({ action, utterance: id, call })
      })
    return {
      feed(pcm) {
        if (!open.has(id)) return
        own.heard.push(pcm)
        send({ action: 'feed', utterance: id, pcm })
      },
      partial: () => ask('partial'),
      end: () => ask('end'),
      cancel() {
        if (!open.has(id)) return
        forget(id)
        send({ action: 'cancel', utterance: id })
      },
    }
  }

  return { load: () => ensureWorker().loaded, utterance, close }
}
