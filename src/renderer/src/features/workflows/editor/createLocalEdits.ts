import { createStore } from 'zustand/vanilla'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import {
  isLocalDraft,
  type LocalDraft,
  localDraftOf,
  type MovedDraft,
  moveToDraft,
  withSent,
} from './localDraft'

interface LocalEditsState {
  /** What the person has changed since the draft; null when nothing differs. */
  local: LocalDraft | null
  /** What they should know of edits that met others. */
  notice: string
  /** What others have written where the person's version stands, by field. */
  otherTexts: ReadonlyMap<string, string>
  /** The step whose form is open. */
  selectedNodeId: string | null
  /** Edits of an earlier visit are back. Before that nobody should begin others. */
  isRestored: boolean
}

/** The edits of a person, which last until they are saved or discarded. */
export interface LocalEdits {
  readonly store: ReadableStore<LocalEditsState>
  /** Brings back what earlier visits have left. */
  restore(): Promise<void>
  /** Takes what the person has made of the draft. */
  edit(draft: WorkflowGraph, graph: WorkflowGraph): void
  discard(): void
  select(nodeId: string | null): void
  /** Puts them on a newer draft. */
  moveTo(draft: WorkflowGraph): void
  /** From then on nobody knows whether the deployment has them, until it says so. */
  markSent(): void
  markArrived(graph: WorkflowGraph): void
  /** Has them outlast the window as they are now. */
  keep(): void
}

const KEEP_AFTER_MS = 300

export function createLocalEdits(connection: Connection, workflowId: string): LocalEdits {
  const kept = keptValuesOf<LocalDraft>(connection, 'workflow', isLocalDraft)
  const store = createStore<LocalEditsState>()(() => ({
    local: null,
    notice: '',
    otherTexts: new Map(),
    selectedNodeId: null,
    isRestored: false,
  }))
  /** What earlier visits have left, until there is a draft to put it on. */
  let left: LocalDraft[] = []
  let draft: WorkflowGraph | null = null
  let cancelKeeping: (() => void) | null = null

  function keep() {
    cancelKeeping?.()
    cancelKeeping = null
    const { isRestored, local } = store.getState()
    // What was not read yet, or could not be put on a draft, stays where it was kept.
    if (isRestored && left.length === 0) kept.keep(workflowId, local)
  }
  function setLocal(local: LocalDraft | null, notice = store.getState().notice) {
    const before = store.getState().local
    store.setState({ local, notice })
    if (local === before) return
    // A graph is large, and comes anew with every key; whoever types on is kept all the same.
    if (local) cancelKeeping ??= connection.clock.after(KEEP_AFTER_MS, keep)
    else keep()
  }

  function moveTo(newest: WorkflowGraph) {
    draft = newest
    const { local, notice, selectedNodeId } = store.getState()
    if (left.length === 0 && (!local || hasSameContent(newest, local.base))) return
    const moved = moveToDraft(local ? [local, ...left] : left, newest)
    left = []
    const selected = moved.renamed.get(selectedNodeId ?? '') ?? selectedNodeId
    if (selected !== selectedNodeId) store.setState({ selectedNodeId: selected })
    const news = noticeOf(moved)
    if (news) store.setState({ otherTexts: moved.otherTexts })
    setLocal(moved.local, news || (moved.local ? notice : ''))
  }

  return {
    store,
    keep,
    moveTo,
    async restore() {
      if (store.getState().isRestored) return
      left = await kept.read(workflowId)
      store.setState({ isRestored: true })
      if (draft) moveTo(draft)
    },
    edit(newest, graph) {
      const { local, notice, selectedNodeId } = store.getState()
      const base = local?.base ?? newest
      const steps = [graph.trigger, ...graph.nodes]
      if (selectedNodeId && !steps.some(({ id }) => id === selectedNodeId)) {
        store.setState({ selectedNodeId: graph.trigger.id })
      }
      // Whoever takes back what was sent has to say so, in case it arrives.
      const sent = local?.sent
      setLocal(sent ? { base, graph, sent } : localDraftOf(base, graph), local ? notice : '')
    },
    discard: () => setLocal(null, ''),
    select: (selectedNodeId) => store.setState({ selectedNodeId }),
    markSent() {
      const { local } = store.getState()
      if (local) setLocal(withSent(local, local.graph))
    },
    markArrived(graph) {
      const { local } = store.getState()
      // Otherwise they stand on a newer draft already.
      if (!local?.sent?.some((each) => hasSameContent(each, graph))) return
      const rest = localDraftOf(graph, local.graph)
      setLocal(rest, rest ? undefined : '')
    },
  }
}

const listed = (names: readonly string[]) => new Intl.ListFormat('en').format([...new Set(names)])

/** What people have to know after their edits met others; empty when both fit together. */
function noticeOf({ conflicts, kept, returned }: MovedDraft): string {
  const texts = [
    conflicts.length > 0 &&
      `${listed(conflicts)} changed elsewhere, too. Your version stays here until you save or discard it.`,
    kept.length > 0 && `${listed(kept)} was deleted elsewhere, and stays with your changes.`,
    returned.length > 0 && `${listed(returned)} is back, since it was changed elsewhere.`,
  ]
  return texts
    .filter((text) => text !== false)
    .map((text) => text.charAt(0).toUpperCase() + text.slice(1))
    .join(' ')
}
