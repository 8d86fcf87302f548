import { SECOND } from '../../clock.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { bookEvent } from './calendar.ts'
import { documentHands, type DocumentHands } from './documents.ts'
import { helperHands, type HelperHands } from './helpers.ts'
import type { ChatLog } from './log.ts'
import type { Turn } from './turns.ts'
import { createWorkbook, type Workbook } from './workbook.ts'

/** The agent ends the turn without an answer. */
export class TurnFailed extends Error {
  override readonly name = 'TurnFailed'
}

/** Something that an agent does, with the members that its row is drawn from. */
export interface Deed {
  activity: string
  message: string
  tool?: string
  [member: string]: unknown
}

type WaitingStatus = 'awaiting_approval' | 'awaiting_local_tool' | 'waiting_for_subagents'

/** What every kind of work needs: time, a place to show itself, and the notes that are kept. */
export interface Workplace {
  readonly turn: Turn
  readonly world: World
  readonly log: ChatLog
  readonly workbook: Workbook
  /** Fails as soon as somebody stops the turn. */
  orStopped<T>(wait: Promise<T>): Promise<T>
  /** The same for a wait that others end; meanwhile the conversation says what its turn waits for. */
  waitFor<T>(status: WaitingStatus, wait: Promise<T>): Promise<T>
  pause(ms: number): Promise<void>
  act(deed: Deed): Promise<void>
}

/** What an agent of a story can do. Everything takes its time, and is shown and kept as it happens. */
export interface Agent extends DocumentHands, HelperHands {
  readonly turn: Turn
  pause(ms: number): Promise<void>
  act(deed: Deed): Promise<void>
  think(text: string): Promise<void>
  /** Writes into the answer. What stands there before another deed was only its preamble. */
  say(text: string): Promise<void>
  /** Puts something into the person's calendar; false when none is connected. */
  book(title: string): Promise<boolean>
  startOver(payload: Record<string, unknown>): Promise<void>
  /** Takes up what somebody said while it worked. */
  hear(message: string): void
  tell(type: string, payload?: Record<string, unknown>): void
}

const WORD_TIME = 40

/** A text as it streams, three words at a time. */
const piecesOf = (text: string) => text.match(/\s*(\S+\s*){1,3}/g) ?? []

function createWorkplace(turn: Turn, world: World, log: ChatLog): Workplace {
  const workbook = createWorkbook(turn, world.clock)
  const workplace: Workplace = {
    turn,
    world,
    log,
    workbook,
    orStopped(wait) {
      const { stopped } = turn
      if (stopped.aborted) return Promise.reject(stopped.reason)
      return new Promise((resolve, reject) => {
        const stop = () => reject(stopped.reason)
        stopped.addEventListener('abort', stop, { once: true })
        wait.then(resolve, reject).finally(() => stopped.removeEventListener('abort', stop))
      })
    },
    async waitFor(status, wait) {
      const { active_turn } = turn.conversation
      if (active_turn) active_turn.status = status
      const result = await workplace.orStopped(wait)
      if (active_turn) active_turn.status = 'running'
      return result
    },
    pause: (ms) =>
      workplace.orStopped(
        new Promise((due) => void world.clock.after(ms * turn.patience, () => due())),
      ),
    async act(deed) {
      workbook.endPreamble()
      await workplace.pause(SECOND / 2)
      log.record(turn.id, 'activity', deed)
      // While it happens, a changed file says its own kind where a stored activity names the activity.
      const { activity: type, type: entity_type, ...rest } = deed
      const stored = { ...rest, type, ...(entity_type ? { entity_type } : {}) }
      workbook.activities.push(stored)
      workbook.note({ kind: 'activity', payload: stored })
    },
  }
  return workplace
}

export function createAgent(
  turn: Turn,
  world: World,
  log: ChatLog,
): { agent: Agent; workbook: Workbook } {
  const workplace = createWorkplace(turn, world, log)
  const { act, pause, workbook } = workplace
  const agent: Agent = {
    turn,
    act,
    pause,
    ...documentHands(workplace),
    ...helperHands(workplace),
    async think(text) {
      workbook.endPreamble()
      const phase = newId()
      for (const piece of piecesOf(text)) {
        log.reason(turn.id, phase, piece)
        await pause(WORD_TIME)
      }
      log.reasoned(turn.id, phase)
      workbook.note({ kind: 'reasoning_summary', text })
    },
    async say(text) {
      for (const piece of piecesOf(text)) {
        log.write(turn.id, piece)
        workbook.write(piece)
        await pause(WORD_TIME)
      }
    },
    async book(title) {
      const deed = bookEvent(world, turn.user, title)
      if (deed) await act(deed)
      return deed !== null
    },
    async startOver(payload) {
      workbook.erase()
      log.reset(turn.id, payload)
      await pause(SECOND)
    },
    hear: (message) => workbook.note({ kind: 'steering', text: message }),
    tell: (type, payload) => log.record(turn.id, type, payload),
  }
  return { agent, workbook }
}
