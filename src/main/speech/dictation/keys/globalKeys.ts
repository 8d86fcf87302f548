import type { Clock } from '@shared/time/clock'
import { createListeners } from '../../listeners'
import type { NativeTextTarget } from '../macText'
import type { KeyCommand, KeyDirection, KeyNews } from './messages'
import type { KeyWorker, KeyWorkerListener } from './openKeyWorker'

/** On a busy machine the display takes seconds, and another thread would only begin anew. */
const START_PATIENCE_MS = 10_000
const TAP_PATIENCE_MS = 2000
const INSERTION_START_MS = 2000
const INSERTION_PATIENCE_MS = 60_000
/** Waits before a hook that died or never began is started again; after the last it stays off. */
const RESTART_DELAYS_MS = [0, 1000, 10_000]
/** A hook that ran this long was sound. */
const SOUND_AFTER_MS = 60_000

/** Keys of the whole desktop, whichever program has the focus. */
export interface GlobalKeys {
  onKey(listener: (kind: KeyDirection, token: string | null) => void): () => void
  /** Keys are watched no longer, so their release goes unseen. A final loss lasts until the next `start`. */
  onLost(listener: (isFinal: boolean, reason?: string) => void): () => void
  /** Some desktops tell of these keys only. */
  start(chord: readonly string[]): void
  stop(): void
  /** What the desktop lends in place of the chosen keys, once the person has agreed. */
  lentKeys(): Promise<readonly string[] | null>

  /**
   * Presses the keys for pasting, once the person holds no modifier. The text has to be in the clipboard already.
   * Terminals want Shift as well.
   */
  paste(text: string, inTerminal: boolean): Promise<void>
  /** macOS only: types into the program that is in front now. */
  insertText(text: string): Promise<void>
  cancelTextInsertion(): void
  dispose(): void
}

export interface GlobalKeysDeps {
  clock: Clock
  openWorker(listener: KeyWorkerListener): KeyWorker
  captureTarget(): NativeTextTarget
}

interface Request {
  resolve(): void
  reject(error: Error): void
  /** Present on insertions, which last until the thread says that it has stopped. */
  cancellation?: Int32Array
}

/** One thread with everything that ends with it. */
interface Link {
  worker: KeyWorker
  isReady: boolean
  /** Whether it was asked last to watch the keys, and when it began to. */
  isAsked: boolean
  startedAt: number | null
  /** Commands from before it was ready. */
  waiting: KeyCommand[]
  requests: Map<number, Request>
  stopWatchdog(): void
}

export function createGlobalKeys({ clock, openWorker, captureTarget }: GlobalKeysDeps): GlobalKeys {
  const keys = createListeners<[kind: KeyDirection, token: string | null]>('inputHook')
  const losses = createListeners<[isFinal: boolean]>('inputHook')
  let link: Link | null = null
  let lastRequest = 0
  let restarts = 0
  let cancelRestart = () => {}

  function openLink(): Link {
    const opened: Link = {
      worker: openWorker({
        hear: (news) => link === opened && hear(opened, news),
        ended(error) {
          if (link !== opened) return
          console.error('[inputHook] worker thread error', error ?? 'it ended')
          closeLink(opened, error)
          restart(opened)
        },
      }),
      isReady: false,
      isAsked: false,
      startedAt: null,
      waiting: [],
      requests: new Map(),
      stopWatchdog() {},
    }
    return opened
  }

  function send(to: Link, command: KeyCommand) {
    if (!to.isReady) return void to.waiting.push(command)
    // A slow machine may take long to load the thread: its patience counts from here.
    if (command.type === 'start') watchStart(to)
    to.worker.post(command)
  }

  function watchStart(started: Link) {
    started.stopWatchdog()
    started.stopWatchdog = clock.after(START_PATIENCE_MS, () => {
      console.error(
        `[inputHook] the worker did not acknowledge the start within ${START_PATIENCE_MS}ms and is being terminated`,
      )
      closeLink(started)
      restart(started)
    })
  }

  function hear(from: Link, news: KeyNews) {
    if (news.type === 'key') {
      keys.tell(news.kind, news.token)
    } else if (news.type === 'ready') {
      from.isReady = true
      for (const command of from.waiting.splice(0)) {
        if (!('requestId' in command) || from.requests.has(command.requestId)) send(from, command)
      }
    } else if (news.type === 'started') {
      from.startedAt = clock.monotonic()
      from.stopWatchdog()
    } else if (news.type === 'error') {
      console.error(`[inputHook] worker error during ${news.op}: ${news.message}`)
      if (news.requestId !== undefined) finish(from, news.requestId, new Error(news.message))
    } else if (news.type !== 'stopped') {
      finish(from, news.requestId)
    }
  }

  function finish({ requests }: Link, requestId: number, error?: Error) {
    const request = requests.get(requestId)
    requests.delete(requestId)
    if (error) request?.reject(error)
    else request?.resolve()
  }

  function cancelInsertions({ requests }: Link, reason = 'Text insertion cancelled.') {
    for (const { cancellation, reject } of requests.values()) {
      if (!cancellation) continue
      Atomics.store(cancellation, 0, 1)
      reject(new Error(reason))
    }
  }

  const isInserting = ({ requests }: Link) =>
    [...requests.values()].some(({ cancellation }) => cancellation)

  function closeLink(closed: Link, error?: Error) {
    if (link === closed) link = null
    closed.stopWatchdog()
    cancelInsertions(closed)
    // A key that an insertion pressed has to come up again before the thread ends.
    if (closed.isReady && isInserting(closed)) closed.worker.post({ type: 'dispose' })
    else closed.worker.terminate()
    for (const { reject } of closed.requests.values()) {
      reject(error ?? new Error('Input hook worker stopped before key tap completed.'))
    }
  }

  /** The keys were wanted when the thread was lost, so another one takes over. */
  function restart({ isAsked, startedAt }: Link) {
    if (!isAsked) return
    if (startedAt !== null && clock.monotonic() - startedAt >= SOUND_AFTER_MS) restarts = 0
    const delay = RESTART_DELAYS_MS[restarts]
    restarts += 1
    if (delay !== undefined) cancelRestart = clock.after(delay, begin)
    losses.tell(delay === undefined)
  }

  function begin() {
    cancelRestart()
    link ??= openLink()
    if (link.isAsked) return
    link.isAsked = true
    send(link, { type: 'start' })
  }

  /** The timer of the request ends with it; `onLate` decides what remains. */
  function ask(
    to: Link,
    patienceMs: number,
    command: (requestId: number) => KeyCommand,
    onLate: (requestId: number) => void,
    cancellation?: Int32Array,
  ): Promise<void> {
    const requestId = ++lastRequest
    const answer = new Promise<void>((resolve, reject) => {
      to.requests.set(requestId, { resolve, reject, ...(cancellation && { cancellation }) })
    })
    const cancelTimer = clock.after(patienceMs, () => onLate(requestId))
    send(to, command(requestId))
    return answer.finally(cancelTimer)
  }

  return {
    onKey: keys.add,
    onLost: losses.add,
    lentKeys: async () => null,

    start() {
      if (link?.isAsked) return
      restarts = 0
      begin()
    },
    stop() {
      cancelRestart()
      if (!link) return
      link.stopWatchdog()
      cancelInsertions(link)
      link.startedAt = null
      if (link.isAsked) send(link, { type: 'stop' })
      link.isAsked = false
    },

    async paste(_text, withShift) {
      const to = link
      if (!to) throw new Error('Input hook worker unavailable.')
      const deadline = clock.now() + TAP_PATIENCE_MS
      const late = new Error(`Input hook key tap timed out after ${TAP_PATIENCE_MS}ms.`)
      await ask(
        to,
        TAP_PATIENCE_MS,
        (requestId) => ({ type: 'keyTap', requestId, key: 'V', withShift, deadline }),
        (requestId) => finish(to, requestId, late),
      )
    },

    async insertText(text) {
      const to = link
      if (!to) throw new Error('Input hook worker unavailable.')
      if (isInserting(to)) throw new Error('Previous text insertion is still stopping.')
      const target = captureTarget()
      const cancellation = new Int32Array(new SharedArrayBuffer(4))
      const now = clock.now()
      const times = { startBy: now + INSERTION_START_MS, deadline: now + INSERTION_PATIENCE_MS }
      await ask(
        to,
        INSERTION_PATIENCE_MS,
        (requestId) => ({ type: 'insertText', requestId, text, target, cancellation, ...times }),
        () => cancelInsertions(to, 'Text insertion timed out.'),
        cancellation,
      )
    },
    cancelTextInsertion() {
      if (link) cancelInsertions(link)
    },

    dispose() {
      cancelRestart()
      if (link) closeLink(link)
    },
  }
}
