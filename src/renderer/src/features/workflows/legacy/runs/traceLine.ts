/*
 * Words each entry of a run's event log as a title and a detail. The kind of the entry selects a
 * function in a table, which gets the entry's data and node id; kinds absent from the table fall
 * back to the kind itself with spaces. The data is untyped, so its values are turned into text
 * here, with defaults for some that may be missing.
 */
import { isRecord, recordOf } from '@shared/json/records'
import type { WorkflowRunEvent } from '@renderer/services/loomwell/workflows/runRecords'

type Data = Readonly<Record<string, unknown>>
/** The title of an entry, and what is said below it. */
type Line = readonly [title: string, detail: string]

/**
 * null and undefined become empty text; "needs_attention" becomes "needs attention".
 */
const spaced = (text: unknown) => String(text ?? '').replaceAll('_', ' ')

const REASONS: Readonly<Record<string, (data: Data) => string>> = {
  iteration_guard: ({ target }) => `iteration guard exhausted before ${target || 'next node'}`,
  routing_correction_limit: () => 'routing correction limit exhausted',
}

/**
 * Any other kind, a missing one included, reads as a schedule.
 */
function startedBy(kind: unknown): string {
  if (kind === 'webhook') return 'Webhook Trigger accepted'
  return kind === 'manual' ? 'Manual run accepted' : 'Schedule Trigger accepted'
}

const LINES: Readonly<Record<string, (data: Data, node: string) => Line>> = {
  trigger_accepted: ({ source_key, trigger_kind }) => [
    startedBy(trigger_kind),
    String(source_key ?? ''),
  ],
  node_started: ({ attempt_number }, node) => [
    'Agent Node started',
    `${node} · attempt ${attempt_number}`,
  ],
  node_completed: ({ target }, node) => ['Agent Node completed', `${node} → ${target}`],
  node_correction_requested: ({ count, limit }, node) => [
    'Route correction requested',
    `${node} · ${count} / ${limit}`,
  ],
  run_failed: ({ reason }, node) => ['Run failed', `${node} · ${spaced(reason)}`],
  run_finished: ({ outcome, status }, node) => [
    `Run ${spaced(status)}`,
    `${node}${outcome ? ` · ${outcome}` : ''}`,
  ],
  run_stop_requested: (_data, node) => ['Stop requested', `${node} · in-flight action may finish`],
  run_stopped: () => ['Run stopped', 'Stopped by owner request'],
  // A reason without an entry in REASONS reads as an expired lease; "iteration_guard" with target
  // "s2" ends in "exhausted before s2".
  run_needs_attention: (data, node) => [
    'Needs Attention',
    `${node} · ${REASONS[String(data.reason)]?.(data) ?? 'execution lease expired'}`,
  ],
  run_continued: ({ pause_generation }, node) => [
    'Run continued',
    `${node} · pause ${pause_generation}`,
  ],
  human_review_wait: ({ choices }, node) => {
    const labels = Array.isArray(choices) ? choices.filter(isRecord).map(({ label }) => label) : []
    return ['Waiting for human review', `${node} · ${labels.join(', ')}`]
  },
  human_review_chosen: ({ choice, target }) => ['Review choice submitted', `${choice} → ${target}`],
}

/** An entry of a run's log. One of an unknown kind says which it is, and where. */
export function traceLine({ data, kind, node_id }: WorkflowRunEvent): Line {
  const node = node_id ?? ''
  // recordOf comes first because the functions take fields straight out of the data.
  return LINES[kind]?.(recordOf(data), node) ?? [spaced(kind), node]
}
