import { backoff, type BackoffRule } from '@shared/time/backoff'
import { type Clock, sleep } from '@shared/time/clock'
import { readUntilAnswered } from './readUntilAnswered'

/** Its number is one more than that of the event before it. */
export interface NumberedEvent {
  readonly seq: number
}

export interface EventLogHost<Event extends NumberedEvent> {
  readonly clock: Clock
  /** Ends the log: nothing is applied or read from then on. */
  readonly signal: AbortSignal
  /** Reads what follows a number, as far as the deployment has it. */
  readAfter(seq: number, signal: AbortSignal): Promise<readonly Event[]>
  /** Gets the events in their order, each once; those that became known together come together. */
  apply(events: readonly Event[]): void
  /** A gap cannot be filled for now; null once it is. */
  onFailure?(failure: unknown): void
}

export interface EventLog<Event extends NumberedEvent> {
  /** Takes an event from wherever it comes, in any order and however often. */
  receive(event: Event): void
  /**
   * Reads what follows the last event, or joins a read under way. Never fails. Call it for each connection that fails,
   * too: some networks let none through, and nothing else tells what happens then.
   */
  catchUp(): Promise<void>
  /** The last event before which none is missing. */
  cursor(): number
  /** For whoever has learnt of all events up to a number in another way. */
  moveTo(seq: number): void
}

const WAITS: BackoffRule = { baseMs: 500, maxExponent: 6, ceilingMs: 30_000, jitter: 0.2 }

/**
 * Puts the numbered events of a deployment in order. They arrive by a socket that may skip, repeat or lose some;
 * an event that comes too early waits until those before it are read.
 */
export function createEventLog<Event extends NumberedEvent>(
  { clock, signal, readAfter, apply, onFailure }: EventLogHost<Event>,
  start = 0,
): EventLog<Event> {
  let cursor = start
  let recovery: Promise<void> | null = null
  let isFilling = false
  const waiting = new Map<number, Event>()

  function applyReady() {
    const ready: Event[] = []
    for (;;) {
      const next = waiting.get(cursor + 1)
      if (!next) break
      waiting.delete(next.seq)
      ready.push(next)
      cursor = next.seq
    }
    if (ready.length > 0) apply(ready)
  }

  function take(events: readonly Event[]) {
    for (const event of events) if (event.seq > cursor) waiting.set(event.seq, event)
    applyReady()
  }

  async function readMissing() {
    const read = async () => {
      try {
        return await readAfter(cursor, signal)
      } catch (failure) {
        if (!signal.aborted) onFailure?.(failure)
        throw failure
      }
    }
    const events = await readUntilAnswered(read, signal, clock)
    onFailure?.(null)
    take(events)
  }

  function recover() {
    recovery ??= readMissing().finally(() => {
      recovery = null
    })
    return recovery
  }

  /** The socket may be ahead of what can be read. */
  async function fillGap() {
    if (isFilling) return
    isFilling = true
    try {
      for (let attempt = 0; waiting.size > 0; attempt += 1) {
        if (attempt > 0) await sleep(clock, backoff(attempt - 1, WAITS), signal)
        if (waiting.size > 0) await recover()
      }
    } catch {
      // The owner has heard of the failure; the next event tries again.
    } finally {
      isFilling = false
    }
  }

  return {
    cursor: () => cursor,
    // The owner hears of the failure.
    catchUp: () => recover().catch(() => undefined),
    receive(event) {
      if (signal.aborted) return
      take([event])
      if (waiting.size > 0) void fillGap()
    },
    moveTo(seq) {
      cursor = seq
      for (const early of waiting.keys()) if (early <= seq) waiting.delete(early)
      applyReady()
    },
  }
}
