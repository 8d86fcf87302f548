/*
 * Turns raw answers about agent runs into typed values, or throws InvalidAnswerError. The outer
 * shape is checked first, with the runs inside left open, and parseRun then judges those runs one
 * by one. That split decides which message an error carries. Nothing is returned in part.
 */
import { isRfc4122Uuid } from '@shared/ids/uuid'
import { anything, exactly, isNull, nullable, oneOf, text } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { InvalidAnswerError } from '../invalidAnswer'
import { parseWireRestPage, type AgentRunEventPage } from './events'
import { parseWireProjection, type AgentRun } from './runRecords'

export interface AgentRunList {
  items: AgentRun[]
  next_cursor: string | null
}

/** What became of a turn's proposal to launch a run. */
export interface AgentRunProposalDecision {
  proposal_id: string
  decision: 'allow' | 'deny'
  admission:
    | { status: 'admitted'; run: AgentRun }
    | { status: 'waiting_for_approval'; run: AgentRun | null }
    | null
}

const invalidProjection = () => new InvalidAnswerError('Invalid Agent Run projection.')
const invalidProposal = () => new InvalidAnswerError('Invalid Agent Run proposal response.')

export function parseRun(value: unknown): AgentRun {
  const run = parseWireProjection(value)
  if (!run) throw invalidProjection()
  return run
}

/** One unsound run refuses the whole list. */
export function parseRuns(value: unknown): AgentRun[] {
  if (!Array.isArray(value)) throw invalidProjection()
  return value.map(parseRun)
}

/**
 * `items` is left open here because parseRuns checks both that it is an array and what it holds.
 */
const isRunList = exactly({ items: anything, next_cursor: nullable(text) })

export function parseRunList(value: unknown): AgentRunList {
  if (!isRunList(value)) throw invalidProjection()
  return { items: parseRuns(value.items), next_cursor: value.next_cursor }
}

export function parseEventPage(value: unknown): AgentRunEventPage {
  const page = parseWireRestPage(value)
  if (!page) throw new InvalidAnswerError('Invalid Agent Run event page.')
  return page
}

const isDecision = exactly({
  proposal_id: isRfc4122Uuid,
  decision: oneOf(['allow', 'deny']),
  admission: nullable(isRecord),
})
/**
 * `run` stays open so that an unsound run is reported as an invalid projection and not as an
 * invalid proposal response.
 */
const isAdmission = exactly({
  status: oneOf(['admitted', 'waiting_for_approval']),
  run: anything,
})

export function parseProposalDecisionResponse(value: unknown): AgentRunProposalDecision {
  if (!isDecision(value)) throw invalidProposal()
  const { admission } = value
  // Naming `admission` again gives the result the narrowed type null in place of the wider type
  // from the check.
  if (admission === null) return { ...value, admission }
  if (!isAdmission(admission)) throw invalidProposal()
  const { status, run } = admission
  // Only a waiting admission may come without a run. An admitted one with null goes to parseRun,
  // which throws. Where there is a run, the parsed one replaces the raw one.
  return {
    ...value,
    admission:
      status === 'waiting_for_approval' && isNull(run)
        ? { status, run }
        : { status, run: parseRun(run) },
  }
}
