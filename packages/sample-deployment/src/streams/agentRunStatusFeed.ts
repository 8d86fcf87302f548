/*
 * Keeps a log of run summaries for each conversation and tells listeners about every new entry. It
 * starts with one entry for each run that the store already holds and adds another whenever the
 * store reports a status. The numbers count over all runs of a conversation, so a client can
 * follow them with a single position.
 */
import type { Run, RunStore } from '../data/runs.ts'

/** The part of a run that everybody in its conversation follows. */
interface RunSummary {
  id: string
  parent_turn_id: string
  parent_generation: number
  launch_order: number
  alias: string
  alias_catalogue_version: number
  agent_name: string
  identity_color_key: string
  identity_palette_version: number
  status: Run['status']
  working_list_cleared_at: string | null
  parent_active: boolean
  event_high_water: number
  updated_at: string
}

export interface StatusEntry {
  conversation_id: string
  status_seq: number
  run: RunSummary
}

/** Numbers what happens to the runs of a conversation, over all of them. */
export interface RunStatusFeed {
  entries(conversationId: string): readonly StatusEntry[]
  onEntry(listener: (entry: StatusEntry) => void): () => void
}

export function createRunStatusFeed(runs: RunStore): RunStatusFeed {
  const logs = new Map<string, StatusEntry[]>()
  const listeners = new Set<(entry: StatusEntry) => void>()
  const entries = (conversationId: string) => logs.get(conversationId) ?? []

  function add(run: Run) {
    const { conversation_id } = run
    const log = entries(conversation_id)
    // Numbers start at 1 and have no gaps, so entry n stands at index n - 1. A reader who has seen
    // 3 entries gets the rest with `slice(3)`.
    const entry = { conversation_id, status_seq: log.length + 1, run: summaryOf(run) }
    // A new array replaces the old one, so a reader who holds an earlier log keeps it unchanged.
    // It is stored before the listeners hear of the entry.
    logs.set(conversation_id, [...log, entry])
    listeners.forEach((listener) => listener(entry))
  }

  // The runs at hand are logged before new statuses are heard, so they get the lowest numbers.
  runs.runs.forEach(add)
  runs.onStatus(add)
  return {
    entries,
    onEntry(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

/**
 * Copies the values as they are now; a later change to the run does not alter entries already
 * logged.
 */
const summaryOf = (run: Run): RunSummary => ({
  id: run.id,
  parent_turn_id: run.parent_turn_id,
  parent_generation: run.parent_generation,
  launch_order: run.launch_order,
  alias: run.alias,
  alias_catalogue_version: run.alias_catalogue_version,
  agent_name: run.agent_name,
  identity_color_key: run.identity_color_key,
  identity_palette_version: run.identity_palette_version,
  status: run.status,
  working_list_cleared_at: run.working_list_cleared_at,
  parent_active: run.parent_active,
  event_high_water: run.event_seq,
  updated_at: run.updated_at,
})
