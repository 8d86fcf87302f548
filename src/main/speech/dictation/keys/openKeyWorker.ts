import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { KeyCommand, KeyNews } from './messages'

/** A thread that has not ended by then hangs. */
const HANGING_MS = 10_000

export interface KeyWorker {
  post(command: KeyCommand): void
  terminate(): void
}

export interface KeyWorkerListener {
  hear(news: KeyNews): void
  /** The thread is over; without an error it ended by itself. */
  ended(error?: Error): void
}

/** Two threads that watch the keyboard at once would crash the program, so each waits for the one before. */
let free: Promise<unknown> = Promise.resolve()

/** Starts the thread, whose script is built beside the program's own. */
export function openKeyWorker(script: string, { hear, ended }: KeyWorkerListener): KeyWorker {
  let isWanted = true
  const opened = free.then(() => {
    clearTimeout(hanging)
    if (!isWanted) return null
    const worker = new Worker(script)
    worker.on('message', hear)
    worker.on('error', ended)
    worker.on('exit', () => ended())
    const exited = new Promise((resolve) => worker.once('exit', resolve))
    const loaded = once(worker, 'message').catch(() => undefined)
    return { worker, exited, loaded }
  })
  const hanging = setTimeout(() => {
    isWanted = false
    ended(new Error('The thread before still watches the keyboard.'))
  }, HANGING_MS).unref()
  free = opened.then((thread) => thread?.exited)

  async function end() {
    isWanted = false
    const thread = await opened
    // It would crash the program, too, if it were ended while it loads.
    await thread?.loaded
    await thread?.worker.terminate()
  }
  return {
    post: (command) => void opened.then((thread) => thread?.worker.postMessage(command)),
    terminate: () => void end(),
  }
}
