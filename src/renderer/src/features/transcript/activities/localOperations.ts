/*
 * Builds a transcript row from a report about a tool that works on the user's computer, and judges
 * how two such reports relate. The parser accepts a payload when its tool is in the verb table and
 * its state is in the rank table, so a new tool or state must be entered there first. Code that
 * holds rows can match them by identity and then ask whether the newcomer is stale. None of these
 * functions changes the rows it is given.
 */
import { textOf } from '@shared/json/records'
import { lastLocalSegment } from '@shared/text/pathSegments'
import type { ActivityPayload } from './activityPayload'
import type { LiveActivity, LocalOperationState } from './liveActivity'
import { redactDisplaySecrets } from './secrets'

/** How far an operation has come: a report of a lower rank than the one held is out of date. */
const STATE_RANKS: Readonly<Record<LocalOperationState, number>> = {
  awaiting_approval: 0,
  approved: 1,
  queued: 2,
  running: 3,
  uncertain: 4,
  cancelled: 4,
  succeeded: 5,
  failed: 5,
  denied: 5,
  not_run: 5,
  expired: 5,
}

/** States that are worded alike for every tool. */
export const STATE_MESSAGES: Readonly<Partial<Record<LocalOperationState, string>>> = {
  awaiting_approval: 'Waiting for approval',
  approved: 'Approved',
  queued: 'Waiting for computer',
  denied: 'Not approved',
  not_run: 'Not run',
  expired: 'Approval expired',
  cancelled: 'Cancelled',
  uncertain: 'Outcome uncertain',
}

/**
 * The keys also decide which tools count as local operations. A Map finds just its own entries, so
 * a payload naming a tool "constructor" gets nothing.
 */
const SUCCESS_VERBS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    localRead: 'Read',
    localWrite: 'Created',
    localEdit: 'Edited',
    localDelete: 'Deleted',
    localCopyToSpace: 'Copied to Loomwell',
    localCopyToLocal: 'Downloaded to computer',
    localRunCommand: 'Ran Command',
  }),
)

/**
 * Own keys are tested so that an inherited name such as "toString" does not pass as a state.
 */
const isLocalOperationState = (state: unknown): state is LocalOperationState =>
  typeof state === 'string' && Object.hasOwn(STATE_RANKS, state)

/**
 * The empty fallback satisfies the type: the parser has checked the tool against the same map
 * before a message is worded.
 */
function localOperationVerb(tool: string, outcome: 'succeeded' | 'failed'): string {
  if (outcome === 'succeeded') return SUCCESS_VERBS.get(tool) ?? ''
  return tool === 'localRunCommand' ? 'Command failed' : 'Failed'
}

function localOperationMessage(tool: string, state: LocalOperationState, target: string): string {
  if (state === 'succeeded' || state === 'failed')
    return `${localOperationVerb(tool, state)} ${target}`
  // Of the states left here, "running" alone has no entry in STATE_MESSAGES, so this wording is
  // used for it.
  const running = tool === 'localRunCommand' ? 'Running command' : `Working on ${target}`
  return STATE_MESSAGES[state] ?? running
}

export function localOperationActivityFromPayload(
  payload: ActivityPayload,
): LiveActivity | undefined {
  const tool = textOf(payload.tool)
  const state = textOf(payload.state) ?? payload.localOperationState
  // Undefined tells liveActivityFromStream to go on and read the payload as an ordinary tool call.
  if (!tool || !SUCCESS_VERBS.has(tool) || !isLocalOperationState(state)) return undefined
  const filename = textOf(payload.filename) || undefined
  const path = textOf(payload.path) || undefined
  const target = lastLocalSegment(filename ?? '') ?? lastLocalSegment(path ?? '') ?? 'file'
  const command = textOf(payload.command) ?? textOf(payload.command_detail)
  return {
    kind: 'tool_call',
    message: redactDisplaySecrets(localOperationMessage(tool, state, target)),
    tool,
    localOperationState: state,
    localOperationId: textOf(payload.operation_id ?? payload.localOperationId),
    localProposalId: textOf(payload.proposal_id ?? payload.localProposalId),
    localCallId: textOf(payload.call_id ?? payload.localCallId),
    filename,
    path,
    destinationPath: textOf(payload.destination_path ?? payload.destinationPath),
    sourcePath: textOf(payload.source_path ?? payload.sourcePath),
    command: command === undefined ? undefined : redactDisplaySecrets(command),
    action: textOf(payload.action),
    lateReceipt: payload.late_receipt === true || payload.lateReceipt === true || undefined,
  }
}

/** Names the local operation that an activity reports on, the same in all its states. */
export function localOperationActivityIdentity(activity: LiveActivity): string | undefined {
  if (!activity.localOperationState) return undefined
  // An empty id falls through to the next one because of `||`, where `??` would stop at it.
  const id = activity.localCallId || activity.localOperationId || activity.localProposalId
  return id ? `local:${id}` : undefined
}

/** Reports may overtake one another: an older one must not replace what is known by now. */
export function isStaleLocalOperationActivity(held: LiveActivity, next: LiveActivity): boolean {
  const before = held.localOperationState
  const after = next.localOperationState
  if (!before || !after) return false
  // Equal ranks do not make a report stale, so "failed" may replace "succeeded" (5 and 5), while
  // "queued" after "running" (2 after 3) is refused. The exception is a repeat of the same state
  // without the late mark, which would wipe the mark from the held row.
  const repeatsLateReceipt = before === after && held.lateReceipt === true && !next.lateReceipt
  return STATE_RANKS[after] < STATE_RANKS[before] || repeatsLateReceipt
}
