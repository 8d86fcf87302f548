/*
 * Finds agents and drafts for the route handlers and compares what a caller last saw with the
 * present state, throwing not found or conflict so that handlers can go on without checks of their
 * own.
 */
import type { Agent, AgentDraft } from '../../data/agents.ts'
import { conflict, notFound } from '../../http/errors.ts'

export function findAgent(agents: readonly Agent[], selector: string): Agent {
  // A selector may be either the key or the definition_id; the first agent that matches either
  // wins.
  const agent = agents.find((each) => [each.key, each.definition_id].includes(selector))
  if (!agent) throw notFound('No such agent')
  return agent
}

export function draftOf({ draft }: Agent): AgentDraft {
  if (!draft) throw notFound('This agent has no draft')
  return draft
}

/** What a caller saw of an agent: its version, or its content while nothing was stored of it. */
interface Seen {
  expected_definition_version?: number
  base_effective_hash?: string
  expected_effective_hash?: string
}
export function requireUnchanged({ content_hash, lock_version }: Agent, seen: Seen) {
  const known = lock_version ?? 0
  // An expectation that was not sent falls back to the present value and so always matches. For an
  // agent without a lock_version, expecting 0 passes and expecting 1 is a conflict.
  const { expected_definition_version: version = known } = seen
  const hash = seen.base_effective_hash ?? seen.expected_effective_hash ?? content_hash
  if (version !== known || hash !== content_hash) {
    throw conflict('The agent was changed elsewhere')
  }
}

export function requireDraftVersion(draft: AgentDraft, expected: number | undefined) {
  // An undefined expectation skips the check, for callers whose body makes the draft version
  // optional.
  if (expected !== undefined && expected !== draft.draft_version) {
    throw conflict('The draft was changed elsewhere')
  }
}
