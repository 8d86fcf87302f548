/*
 * Turns the recorded work of a workflow run, or of one attempt at a node, into the turn history
 * that the transcript shows. Both exported functions number the raw items through workItems, which
 * also counts the rounds, and wrap them with turnOf. For a whole run, the activities that
 * fileChanged or notified accept are appended to the last round before the wrapping. Sequences run
 * from 1 without gaps, which lets turnOf report the number of items as the latest sequence.
 */
import { backgroundToolActivity } from '@renderer/features/agentRuns'
import type {
  FileChange,
  TurnLifecycle,
  TurnWorkHistory,
  TurnWorkItem,
} from '@renderer/features/transcript'
import type {
  RecordedWork,
  WorkflowNodeAttempt,
  WorkflowResult,
} from '@renderer/services/loomwell/workflows/runRecords'

/**
 * A status without an entry here, or no status at all, becomes succeeded in
 * workflowNodeWorkHistory.
 */
const LIFECYCLES: Readonly<Partial<Record<string, TurnLifecycle>>> = {
  queued: 'accepted',
  needs_attention: 'waiting',
  running: 'running',
  succeeded: 'succeeded',
  failed: 'failed',
  stopped: 'stopped',
}

interface Turn {
  id: string
  lifecycle: TurnLifecycle
  startedAt?: string | null
  terminalAt?: string | null
  activeDurationMs?: number | null
  items: readonly TurnWorkItem[]
  lastRound: number
}

/** What agents of workflows did, as the chats show the work of a turn. */
const turnOf = (turn: Turn): TurnWorkHistory => ({
  presentation: {
    presentationId: turn.id,
    presentationKind: 'executed',
    generationId: null,
    agenticTurnId: null,
    chatTurnId: null,
    conversationId: null,
    userMessageId: null,
    assistantMessageId: null,
    lifecycle: turn.lifecycle,
    executionStartedAt: turn.startedAt ?? null,
    terminalAt: turn.terminalAt ?? null,
    activeDurationMs: turn.activeDurationMs ?? null,
    latestWorkSequence: turn.items.length,
    lastRound: turn.lastRound,
    failureKind: null,
    finalAnswerClassification: null,
    stableWorkItemId: null,
    idempotencyKey: null,
    finalAnswerText: null,
    workflowOutputs: [],
  },
  items: turn.items,
})

/** Each text of the agent closes a round. */
function workItems(
  work: RecordedWork | null | undefined,
  attempt: number,
  idOf: (index: number) => string,
) {
  let round = 0
  const items = (work?.items ?? []).map((item, index): TurnWorkItem => {
    // Taken before the round is raised, so that a closing text keeps the round of the tools before
    // it: tool, text, tool gives 0, 0, 1.
    const place = { id: idOf(index), sequence: index + 1, attempt, round }
    if (item.kind === 'assistant_text') {
      round += 1
      return { ...place, kind: 'assistant_text', text: item.text ?? '', displayState: 'preamble' }
    }
    // A missing or empty server or tool name spreads to nothing, so its key is left out rather
    // than set to undefined.
    const activity = {
      ...backgroundToolActivity(item.tool ?? 'activity', item.group ?? undefined),
      ...(item.mcp_server && { mcpServer: item.mcp_server }),
      ...(item.mcp_tool && { mcpTool: item.mcp_tool }),
    }
    return { ...place, kind: 'activity', activity }
  })
  // After a closing text this is a round without any work item: tool, text gives 1. Outcomes
  // appended later then stand alone in it.
  return { items, lastRound: round }
}

export function workflowNodeWorkHistory(attempt: WorkflowNodeAttempt): TurnWorkHistory {
  const id = attempt.id ?? ''
  return turnOf({
    id,
    lifecycle: LIFECYCLES[attempt.status ?? ''] ?? 'succeeded',
    startedAt: attempt.started_at,
    terminalAt: attempt.terminal_at,
    ...workItems(
      attempt.work_history,
      attempt.attempt_number ?? 1,
      (index) => `${id}:work:${index + 1}`,
    ),
  })
}

/** The work of a whole run, and what has certainly come of it. */
export function workflowResultHistory(result: WorkflowResult): TurnWorkHistory {
  const id = result.workflow_run_id
  // Work ids count from 0 here and from 1 in workflowNodeWorkHistory, while sequences start at 1
  // in both.
  const { items, lastRound } = workItems(result.work_history, 1, (index) => `${id}:work:${index}`)
  // The index counts dropped activities too, so an id tells the place in the recorded list. The
  // sequence counts on from the items kept, which leaves no gap.
  for (const [index, { type, ...given }] of (result.activities ?? []).entries()) {
    const outcome = type === 'file_change' ? fileChanged(given) : notified(type, given)
    if (!outcome) continue
    items.push({
      id: `${id}:outcome:${index}`,
      sequence: items.length + 1,
      attempt: 1,
      round: lastRound,
      kind: 'activity',
      ...outcome,
    })
  }
  return turnOf({
    id,
    lifecycle: 'succeeded',
    startedAt: result.started_at,
    terminalAt: result.terminal_at,
    activeDurationMs: result.active_duration_ms,
    items,
    lastRound,
  })
}

type GivenActivity = Omit<NonNullable<WorkflowResult['activities']>[number], 'type'>
type Outcome = Pick<TurnWorkItem, 'activity' | 'fileChanges'>

/**
 * Null unless a path and a filename are given and the file was created or edited; a deletion adds
 * nothing. The same change goes into fileChanges and, spread flat, into the activity.
 */
function fileChanged({ action, path, filename, tool }: GivenActivity): Outcome | null {
  if (!path || !filename || (action !== 'created' && action !== 'edited')) return null
  const change: FileChange = { action, path, filename }
  return {
    fileChanges: [change],
    activity: { kind: 'file_change', message: filename, ...change, ...(tool && { tool }) },
  }
}

/**
 * Null for another type of activity, and for a notification without an id, as the entry has to
 * carry one.
 */
const notified = (type: unknown, { notification_id }: GivenActivity): Outcome | null =>
  type === 'notification_sent' && notification_id
    ? {
        activity: {
          kind: 'notification_sent',
          message: 'Notification sent',
          notificationId: notification_id,
        },
      }
    : null
