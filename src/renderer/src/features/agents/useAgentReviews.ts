/*
 * Derives name lookups and a list of draft reviews from the catalogue's stores. Both results are
 * memoized, so they keep their identity until the names or the listed data change. useDraftReviews
 * takes a connector lookup as a dependency; a function created anew in each render would recompute
 * every review.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { BuilderNames } from './builder/TimelineEntry'
import { agentSelector, draftMark } from './catalogue/agentRecord'
import type { AgentCatalogue } from './catalogue/createAgentCatalogue'
import type { DraftReview } from './draft/AgentDraftPanel'
import { draftChanges, type NameOf } from './draft/changes'

/** What people call agents and connectors. The record is the same as long as the names are. */
export function useAgentNames({ agents, choices }: AgentCatalogue): BuilderNames {
  // Selecting a string lets the store compare by content: new data with the same names gives an
  // equal string and no new lookup. A draft's name wins over the committed one unless it is empty.
  const agentNames = useStore(agents.store, ({ data }) =>
    JSON.stringify(data?.map((agent) => [agentSelector(agent), agent.draft?.name || agent.name])),
  )
  const connectorNames = useStore(choices.connectors.store, ({ data }) =>
    JSON.stringify(data?.map(({ id, label }) => [id, label])),
  )
  return useMemo(
    () => ({ agent: nameIn(agentNames), connector: nameIn(connectorNames) }),
    [agentNames, connectorNames],
  )
}

function nameIn(entries: string | undefined): NameOf {
  const names = new Map<string, string>(entries ? (JSON.parse(entries) as [string, string][]) : [])
  // Before the data is read the map is empty, so an id stands for itself, as it does when its name
  // is empty.
  return (id) => names.get(id) || id
}

/** Every draft beside the agent as it is committed; null until the agents have been read. */
export function useDraftReviews(
  { agents, store }: AgentCatalogue,
  connectorName: NameOf,
): readonly DraftReview[] | null {
  const listed = useStore(agents.store, ({ data }) => data)
  const failedDrafts = useStore(store, (state) => state.failedDrafts)
  return useMemo(
    () =>
      listed?.flatMap((agent) => {
        const { draft } = agent
        if (!draft) return []
        const selector = agentSelector(agent)
        // A failure counts only for the draft it was recorded for; once the mark differs, the
        // draft no longer shows as failed.
        const hasFailed = failedDrafts.get(selector) === draftMark(draft)
        return { selector, draft, changes: draftChanges(agent, draft, connectorName), hasFailed }
      }) ?? null,
    [listed, failedDrafts, connectorName],
  )
}
