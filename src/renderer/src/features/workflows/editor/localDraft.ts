import { type Check, having, listOf, nullable } from '@shared/json/checks'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { isWorkflowGraph, type WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { type Meeting, mergeGraphs } from './mergeGraphs'

/** Edits that were not saved, with the draft on which they stand. */
export interface LocalDraft {
  base: WorkflowGraph
  graph: WorkflowGraph
  /** What was sent for the base, while nobody knows whether it has arrived; the newest last. */
  sent?: readonly WorkflowGraph[] | null
}

export const isLocalDraft: Check<LocalDraft> = having(
  { base: isWorkflowGraph, graph: isWorkflowGraph },
  { sent: nullable(listOf(isWorkflowGraph)) },
)

/** Null when nothing differs from the draft. */
export const localDraftOf = (base: WorkflowGraph, graph: WorkflowGraph): LocalDraft | null =>
  hasSameContent(graph, base) ? null : { base, graph }

/** The edits, before they go out. */
export function withSent(local: LocalDraft, graph: WorkflowGraph): LocalDraft {
  const { sent } = local
  if (sent?.some((each) => hasSameContent(each, graph))) return local
  return { ...local, sent: [...(sent ?? []), graph] }
}

/** Whoever has written the newest draft has seen what was sent, if that is part of it. */
function baseFor({ base, sent }: LocalDraft, draft: WorkflowGraph): WorkflowGraph {
  const holds = (graph: WorkflowGraph) =>
    hasSameContent(mergeGraphs(base, graph, draft).graph, draft)
  return sent?.findLast(holds) ?? base
}

export interface MovedDraft extends Meeting {
  /** Null when the draft has all of it. */
  local: LocalDraft | null
  /** New ids of the person's own questions, by those before. */
  renamed: ReadonlyMap<string, string>
}

/** Puts edits on a newer draft, one after the other. */
export function moveToDraft(edits: readonly LocalDraft[], draft: WorkflowGraph): MovedDraft {
  const moved = edits.reduce(
    (before, edit) => {
      const { graph, ...met } = mergeGraphs(baseFor(edit, draft), edit.graph, before.graph)
      return {
        graph,
        conflicts: [...before.conflicts, ...met.conflicts],
        otherTexts: new Map([...before.otherTexts, ...met.otherTexts]),
        returned: [...before.returned, ...met.returned],
        kept: [...before.kept, ...met.kept],
        renamed: new Map([...before.renamed, ...met.renamed]),
      }
    },
    {
      graph: draft,
      conflicts: [] as string[],
      otherTexts: new Map<string, string>(),
      returned: [] as string[],
      kept: [] as string[],
      renamed: new Map<string, string>(),
    },
  )
  return { ...moved, local: localDraftOf(draft, moved.graph) }
}
