/*
 * Queues work for a person's computer and tracks it until a result is known or hope of one is
 * given up. run stores an operation and returns a promise; the computer then calls claim, start
 * and report in that order, and report settles the promise. Meanwhile watch checks the connection
 * on a timer and settles the promise itself if the computer goes away. Both sides share the same
 * Kept entry, whose record is changed in place.
 */
import { SECOND, type DeploymentClock } from '../clock.ts'
import { ApiError, conflict, forbidden, notFound } from '../http/errors.ts'
import { newId } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { LocalConnection } from './localBridge.ts'

const LOCAL_TOOLS = [
  'localRunCommand',
  'localWrite',
  'localRead',
  'localEdit',
  'localCopyToSpace',
  'localCopyToLocal',
  'localDelete',
] as const
export type LocalTool = (typeof LOCAL_TOOLS)[number]

export type LocalResult = Record<string, unknown>

/** Something that an agent has a person's computer do in the folder that they connected. */
export interface LocalOperation {
  id: string
  connection_id: string
  conversation_id: string
  /**
   * Moves from queued through claimed and executing to result_ready or uncertain. A report is also
   * accepted straight after the claim, and uncertain can still become result_ready.
   */
  status: 'queued' | 'claimed' | 'executing' | 'result_ready' | 'uncertain'
  tool_name: LocalTool
  /**
   * The sha256 of exactly the string in canonical_args_json, so the two must change together.
   */
  arguments_hash: string
  canonical_args_json: string
}

interface Kept {
  record: LocalOperation
  connection: LocalConnection
  /** What the computer that claimed it proves itself with. */
  proof: string | null
  result: LocalResult | null
  /** The copy in a space that came of it. */
  receipt: LocalResult | null
  /**
   * Resolves the promise that run returned. As with any promise, the first call decides and later
   * ones do nothing.
   */
  settle(outcome: LocalOutcome): void
}

/** Null when nobody knows whether it has happened, or nobody took it. */
type LocalOutcome = { state: 'done'; result: LocalResult } | { state: 'uncertain' | 'gone' }

export interface OperationCall {
  id: string
  proof: string
  hostToken: string | undefined
}

export interface LocalOperations {
  /** Queues an operation and waits for what comes of it. */
  run(
    connection: LocalConnection,
    tool: LocalTool,
    args: LocalResult,
  ): {
    id: string
    outcome: Promise<LocalOutcome>
  }
  of(connection: LocalConnection): readonly LocalOperation[]
  claim(call: OperationCall): LocalOperation
  start(call: OperationCall): LocalOperation
  report(call: OperationCall, result: LocalResult | null): LocalOperation
  /** An operation whose files may travel now. */
  underway(call: OperationCall, tool: LocalTool): Kept
  isActive(connection: LocalConnection): boolean
}

const CHECK_TIME = 5 * SECOND
const REPORT_TIME = 30 * SECOND

export function createLocalOperations(clock: DeploymentClock): LocalOperations {
  const operations: Kept[] = []

  // Evaluated against the clock each time, so a connection ends by itself once expires_at is
  // reached, even while active is still true.
  const isActive = ({ active, expires_at }: LocalConnection) =>
    active && Date.parse(expires_at) > clock.now()

  // Shared entry check of claim, start, report and underway. Before the first claim the proof is
  // null and any proof passes; afterwards only the same one does.
  function find({ hostToken, id, proof }: OperationCall): Kept {
    const kept = operations.find(({ record }) => record.id === id)
    if (!kept) throw notFound('No such operation')
    if (hostToken !== kept.connection.host_token) {
      throw forbidden('Another computer holds this connection')
    }
    if (kept.proof !== null && kept.proof !== proof) {
      throw conflict('This operation was claimed before', { code: 'claimed_elsewhere' })
    }
    return kept
  }
  function requireActive({ connection }: Kept) {
    if (!isActive(connection)) throw conflict('The connection has ended')
  }
  /** Gives an operation up when its computer has gone without taking it. */
  function watch(kept: Kept) {
    // With a connection that ends after 12 seconds, the checks at 5 and 10 seconds pass and the
    // one at 15 sees the end. A queued operation is then gone at once; a claimed one gets until 45
    // seconds before it counts as uncertain. If a report arrives in between, the late settle has
    // no effect.
    const { connection, record } = kept
    if (record.status === 'result_ready' || record.status === 'uncertain') return
    if (isActive(connection)) clock.after(CHECK_TIME, () => watch(kept))
    else if (record.status === 'queued') kept.settle({ state: 'gone' })
    // Its computer may still say how it ended.
    else clock.after(REPORT_TIME, () => kept.settle({ state: 'uncertain' }))
  }

  return {
    isActive,
    run(connection, tool_name, args) {
      const canonical_args_json = JSON.stringify(args)
      const arguments_hash = sha256(canonical_args_json)
      const { conversation_id, id: connection_id } = connection
      const id = sha256(newId())
      const record: LocalOperation = {
        id,
        connection_id,
        conversation_id,
        status: 'queued',
        tool_name,
        arguments_hash,
        canonical_args_json,
      }
      // The executor runs synchronously, so the operation is already listed when run returns. If
      // the connection has ended by then, watch settles it as gone immediately.
      const outcome = new Promise<LocalOutcome>((settle) => {
        const kept = { record, connection, proof: null, result: null, receipt: null, settle }
        operations.push(kept)
        watch(kept)
      })
      return { id, outcome }
    },
    // Compares by identity, so callers must pass the same connection object that they gave to run,
    // not a copy.
    of: (connection) =>
      operations.filter((kept) => kept.connection === connection).map(({ record }) => record),
    claim(call) {
      const kept = find(call)
      requireActive(kept)
      kept.proof = call.proof
      // Repeating a claim with the same proof is harmless: a status that has moved on is not set
      // back.
      if (kept.record.status === 'queued') kept.record.status = 'claimed'
      return kept.record
    },
    start(call) {
      const kept = find(call)
      requireActive(kept)
      if (kept.record.status === 'queued') throw conflict('Nobody has claimed this operation')
      if (kept.record.status === 'claimed') kept.record.status = 'executing'
      return kept.record
    },
    // Does not require an active connection, since a computer may finish its work after the
    // connection has ended and still say how it went.
    report(call, result) {
      const kept = find(call)
      const { record } = kept
      if (record.status === 'queued') throw conflict('Nobody has claimed this operation')
      // What is known stays known, and what was uncertain may still become so.
      if (record.status === 'result_ready') {
        // A repeated report is accepted if it has the same result or none. The comparison is by
        // JSON text, so a different key order counts as another result.
        if (result && JSON.stringify(result) !== JSON.stringify(kept.result)) {
          throw conflict('This operation has another result')
        }
        return record
      }
      kept.result = result
      record.status = result ? 'result_ready' : 'uncertain'
      // If the promise was settled as uncertain earlier, a result arriving now still updates the
      // record, but whoever awaited run keeps the uncertain outcome.
      kept.settle(result ? { state: 'done', result } : { state: 'uncertain' })
      return record
    },
    underway(call, tool) {
      const kept = find(call)
      requireActive(kept)
      if (kept.record.tool_name !== tool) throw new ApiError(400, 'This operation moves no file so')
      // Files may travel only between start and report, so a merely claimed operation is refused
      // as well.
      if (kept.record.status !== 'executing') throw conflict('This operation does not run')
      return kept
    },
  }
}
