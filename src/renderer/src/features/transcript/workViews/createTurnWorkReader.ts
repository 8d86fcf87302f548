import { createPool } from '@shared/async/pool'
import { untilAborted } from '@shared/async/untilAborted'
import { type Clock, sleep } from '@shared/time/clock'
import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import type { TurnWorkHistoryPage } from '@renderer/services/chatStream'
import type { StoredTurnPresentation } from '@renderer/services/loomwell/chatConversation'
import type { ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { normalizeItems } from '../turnWork/items'
import { isTerminalLifecycle, normalizeLifecycle } from '../turnWork/lifecycle'
import type { TurnWorkItem } from '../turnWork/records'

type Work = readonly TurnWorkItem[]

export interface TurnWorkReader {
  /** The work of a turn that is over and was read before. */
  known(turn: StoredTurnPresentation): Work | undefined
  /**
   * Shows what the agent of a turn did, and goes on to do so until the turn is over. Waits for a deployment
   * that is away; fails with what the deployment refuses of a turn that is over, or with the signal's reason.
   */
  follow(
    turn: StoredTurnPresentation,
    show: (work: Work) => void,
    signal: AbortSignal,
  ): Promise<void>
}

interface TurnWorkReaderOptions {
  client: Pick<ChatClient, 'getTurnWorkHistory'>
  clock: Clock
  /** Ends with the session. */
  signal: AbortSignal
}

const MAX_KEPT_TURNS = 100
const POLL_MS = 750
const POLL_AFTER_REFUSAL_MS = 1500
/** A long conversation has hundreds of turns, and other screens want to read as well. */
const READS_AT_ONCE = 4

/** To be made once for each session: whoever shows a turn shares what was read of it. */
export function createTurnWorkReader({
  client,
  clock,
  signal: session,
}: TurnWorkReaderOptions): TurnWorkReader {
  const inTurn = createPool(READS_AT_ONCE)
  /** The oldest first. */
  const kept = new Map<string, { reading: Promise<Work>; work?: Work }>()

  async function readWork(turn: StoredTurnPresentation, signal: AbortSignal): Promise<Work> {
    const { conversation_id, presentation_id } = turn
    const items: unknown[] = []
    let cursor: string | null = null
    do {
      const from: string | null = cursor
      const page: TurnWorkHistoryPage = await readUntilAnswered(
        () =>
          client.getTurnWorkHistory(
            conversation_id ?? '',
            presentation_id,
            { cursor: from },
            signal,
          ),
        signal,
        clock,
      )
      items.push(...page.items)
      if (page.has_more && !page.next_cursor)
        throw new InvalidAnswerError('The deployment sent a part of the work only.')
      cursor = page.has_more ? page.next_cursor : null
    } while (cursor)
    return normalizeItems(items)
  }

  function readOnce(turn: StoredTurnPresentation): Promise<Work> {
    const key = keyOf(turn)
    const held = kept.get(key)
    if (held) return held.reading
    const entry: { reading: Promise<Work>; work?: Work } = {
      reading: inTurn(() => readWork(turn, session)),
    }
    kept.set(key, entry)
    const [oldest] = kept.keys()
    if (kept.size > MAX_KEPT_TURNS && oldest !== undefined) kept.delete(oldest)
    entry.reading.then(
      (work) => {
        entry.work = work
      },
      () => {
        if (kept.get(key) === entry) kept.delete(key)
      },
    )
    return entry.reading
  }

  return {
    known: (turn) => kept.get(keyOf(turn))?.work,
    async follow(turn, show, signal) {
      if (isTerminalLifecycle(normalizeLifecycle(turn.status)))
        return show(await untilAborted(readOnce(turn), signal))
      let work: Work = []
      for (;;) {
        const now = await readWork(turn, signal).catch(() => null)
        signal.throwIfAborted()
        if (now) {
          work = orSameAsBefore(now, work)
          show(work)
        }
        await sleep(clock, now ? POLL_MS : POLL_AFTER_REFUSAL_MS, signal)
      }
    },
  }
}

const keyOf = (turn: StoredTurnPresentation): string =>
  JSON.stringify([
    turn.conversation_id,
    turn.presentation_id,
    turn.generation_id,
    turn.status,
    turn.latest_work_sequence,
  ])
