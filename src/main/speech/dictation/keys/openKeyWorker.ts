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

/**
 * Two threads that watch the keyboard at once would crash the program, so each waits for the one before. So would a
 * thread that is ended while it loads, also by the end of the program.
 */
let free: Promise<unknown> = Promise.resolve()

/** Starts the thread, whose script is built beside the program's own. */
export function openKeyWorker(script: string, { hear, ended }: KeyWorkerListener): KeyWorker {
  let isWanted = true
  const opened = free.then(() => {
    clearTimeout(hanging)
    if (!isWanted) return null
    const isLoaded = new Int32Array(new SharedArrayBuffer(4))
    const worker = new Worker(script, { workerData: isLoaded })
    const waitUntilLoaded = () => void Atomics.wait(isLoaded, 0, 0, HANGING_MS)
    process.once('exit', waitUntilLoaded)
    worker.once('exit', () => process.off('exit', waitUntilLoaded))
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
    await thread?.loaded
    await thread?.worker.terminate()
  }
  return {
    post: (command) => void opened.then((thread) => thread?.worker.postMessage(command)),
    terminate: () => void end(),
  }
}
