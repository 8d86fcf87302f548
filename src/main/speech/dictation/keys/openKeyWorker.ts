import { Worker } from 'node:worker_threads'
import type { KeyCommand, KeyNews } from './messages'

export interface KeyWorker {
  post(command: KeyCommand): void
  terminate(): void
}

export interface KeyWorkerListener {
  hear(news: KeyNews): void
  /** The thread is over; without an error it ended by itself. */
  ended(error?: Error): void
}

/** Starts the thread, whose script is built beside the program's own. */
export function openKeyWorker(script: string, { hear, ended }: KeyWorkerListener): KeyWorker {
  const worker = new Worker(script)
  worker.on('message', hear)
  worker.on('error', ended)
  worker.on('exit', () => ended())
  return {
    post: (command) => worker.postMessage(command),
    terminate: () => void worker.terminate(),
  }
}
