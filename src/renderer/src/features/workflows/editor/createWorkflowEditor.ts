import { type Check, having } from '@shared/json/checks'
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createIntentKeys, keyPlaceOf } from '@renderer/services/intentKeys'
import { isNotFound, LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { isWorkflowGraph, type WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { type Workflow, workflowSourceReady } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/session/keptValues'
import { createResource, type Resource } from '@renderer/services/useResource'
import {
  isDraftCurrent,
  isRegistering,
  type LocalDraft,
  needsRewrite,
  type ReportedIssues,
} from './editorView'
import { mergeGraphs } from './mergeGraphs'
import { refusedIssues } from './saveFailure'

interface WorkflowEditorState {
  /** As the deployment has it. */
  workflow: Workflow | null
  /** What the person has changed since. */
  local: LocalDraft | null
  /** Null unless a request was refused for them. */
  reported: ReportedIssues | null
  /** What the person should know of edits that met others. */
  notice: string
  /** For screen readers: what has been done. */
  announcement: string
  /** Edits of an earlier visit are back. Before that nobody should begin others. */
  isRestored: boolean
}

/** One workflow with the edits of a person, which last until they are saved or discarded. */
export interface WorkflowEditor {
  readonly store: ReadableStore<WorkflowEditorState>
  readonly resource: Resource<Workflow>
  start(): () => void
  edit(graph: WorkflowGraph): void
  discard(): void
  refresh(): Promise<void>
  /** Makes a version of the draft, with all edits. */
  save(signal: AbortSignal): Promise<void>
  rename(name: string): Promise<void>
  setActive(isActive: boolean): Promise<void>
  run(versionId: string, inputText?: string): Promise<WorkflowRun>
  remove(): Promise<void>
}

const POLL_MS = 2000
const CHECK_EVERY_MS = 60_000
const KEEP_AFTER_MS = 400
const CHANGED_WHILE_SAVING =
  'The Workflow changed while saving. Review it, then Save changes again.'

const isLocalDraft: Check<LocalDraft> = having({ base: isWorkflowGraph, graph: isWorkflowGraph })

export function createWorkflowEditor(
  connection: Connection,
  api: WorkflowWorkspaceApi,
  id: string,
): WorkflowEditor {
  const { clock } = connection
  const kept = keptValuesOf<LocalDraft>(connection, 'workflow', isLocalDraft)
  const keyPlace = keyPlaceOf(connection, `workflow ${id}`)
  const keys = createIntentKeys(keyPlace)
  const store = createStore<WorkflowEditorState>()(() => ({
    workflow: null,
    local: null,
    reported: null,
    notice: '',
    announcement: '',
    isRestored: false,
  }))
  /** What an earlier visit has left, until there is a draft to put it on. */
  let left: LocalDraft[] = []
  let cancelKeeping = () => {}

  const resource = createResource<Workflow>(connection, {
    load: (signal) => api.workflow(id, signal),
    pollMs: (workflow) => (isMoving(workflow, clock.now()) ? POLL_MS : null),
  })

  /** The newest record. Its draft becomes the one on which the edits stand. */
  function take(workflow: Workflow) {
    const { local, workflow: before } = store.getState()
    const isOther = before?.draft_version !== workflow.draft_version
    store.setState({ workflow, ...(isOther && { reported: null }) })
    const draft = isDraftCurrent(workflow) ? workflow.draft_graph : null
    if (!draft) return
    if (left.length === 0 && (!local || hasSameContent(draft, local.base))) return
    const edits = local ? [local, ...left] : left
    putOn(draft, edits)
    // What is kept stands on the newest draft from now on, or is part of it.
    if (left.length > 0) keep()
    left = []
  }
  // Not ended with the page: what was begun there goes on with the newest record.
  resource.store.subscribe(({ data }, { data: before }) => {
    if (data && data !== before) take(data)
  })

  function putOn(draft: WorkflowGraph, edits: readonly LocalDraft[]) {
    let graph = draft
    const conflicts = new Set<string>()
    for (const edit of edits) {
      const merged = mergeGraphs(edit.base, edit.graph, graph)
      graph = merged.graph
      merged.conflicts.forEach((conflict) => conflicts.add(conflict))
    }
    const local = hasSameContent(graph, draft) ? null : { base: draft, graph }
    if (conflicts.size > 0) store.setState({ notice: noticeOf([...conflicts]) })
    setLocal(local)
  }

  function setLocal(local: LocalDraft | null) {
    if (local === store.getState().local) return
    store.setState({ local, ...(!local && { notice: '' }) })
    cancelKeeping()
    // A graph is large, and comes anew with every key.
    cancelKeeping = clock.after(local ? KEEP_AFTER_MS : 0, keep)
  }
  function keep() {
    cancelKeeping()
    cancelKeeping = () => {}
    kept.keep(id, store.getState().local)
  }

  async function restore() {
    left = await kept.read(id)
    store.setState({ isRestored: true })
    const { workflow } = store.getState()
    if (workflow) take(workflow)
  }

  function current(): Workflow {
    const { workflow } = store.getState()
    if (!workflow) throw new Error('The Workflow has not been loaded yet.')
    return workflow
  }

  /** Members that an answer leaves out are as they were. */
  function replace(answer: Workflow): Workflow {
    resource.replace({ ...current(), ...answer })
    return current()
  }

  /** After a conflict the next attempt goes out with what the deployment has now. */
  async function attempt<Result>(graph: WorkflowGraph | null, act: () => Promise<Result>) {
    store.setState({ reported: null, announcement: '' })
    try {
      return await act()
    } catch (failure) {
      if (failure instanceof LoomwellHttpError && failure.httpStatus === 409) {
        keyPlace.clear()
        await resource.refresh()
      }
      const issues = refusedIssues(failure)
      if (issues && graph) store.setState({ reported: { graph, issues } })
      throw failure
    }
  }

  const writeDraft = (graph: WorkflowGraph) => {
    const { draft_version: expected_draft_version } = current()
    return keys.send(JSON.stringify(['edit', expected_draft_version, graph]), (idempotency_key) =>
      api.updateDraft(id, { graph, expected_draft_version, idempotency_key }),
    )
  }

  /** The file may hold what a colleague has just written, and the draft not yet. */
  async function untilChecked(signal: AbortSignal) {
    while (current().source?.validation_state === 'pending') {
      await sleep(clock, POLL_MS / 2, signal)
      await resource.refresh()
    }
  }

  async function writeEdits() {
    const { local } = store.getState()
    const workflow = current()
    const graph = local?.graph ?? (needsRewrite(workflow) ? workflow.draft_graph : null)
    if (!graph || !isDraftCurrent(workflow)) return
    const written = await writeDraft(graph)
    setLocal(null)
    replace({ ...written, has_draft_changes: true })
  }

  /** Whoever has begun to make the file of a workflow may have been interrupted. */
  async function finishRegistering() {
    const workflow = current()
    if (!isRegistering(workflow)) return
    let state = await api.source(id)
    const { pending_operation_id: operation } = state
    if (operation) state = await api.recoverSource(id, operation)
    if (state.workflow.id !== id) {
      throw new Error('The Workflow changed. Refresh before saving.')
    }
    const isSame = state.workflow.draft_yaml === workflow.draft_yaml
    replace(state.workflow)
    if (!isSame) throw new Error(CHANGED_WHILE_SAVING)
  }

  async function publish() {
    const { draft_version, source } = current()
    if (source && source.state !== 'bound' && source.state !== 'rejected') {
      throw new Error('The Workflow is still being registered. Try Save changes again shortly.')
    }
    const isBound = source?.state === 'bound'
    if (isBound && !workflowSourceReady(source)) throw new Error(CHANGED_WHILE_SAVING)
    const saved = await keys.send(`save:${draft_version}`, (idempotency_key) =>
      api.save(id, {
        expected_draft_version: draft_version,
        idempotency_key,
        ...(isBound && {
          expected_source_revision: source.observed_revision ?? undefined,
          expected_source_hash: source.observed_hash ?? undefined,
        }),
      }),
    )
    const { active_version_number: version } = replace(saved)
    store.setState({
      announcement: version
        ? `Workflow saved as version ${version}.`
        : 'Workflow changes published as a saved version.',
    })
  }

  return {
    store,
    resource,
    start() {
      const stop = resource.start()
      void restore()
      return () => {
        stop()
        if (store.getState().local) keep()
      }
    },
    edit(graph) {
      const { local, workflow } = store.getState()
      const base = local?.base ?? workflow?.draft_graph
      if (!base) return
      store.setState({ reported: null })
      setLocal(hasSameContent(graph, base) ? null : { base, graph })
    },
    discard() {
      setLocal(null)
      store.setState({ reported: null })
      void resource.refresh()
    },
    async refresh() {
      store.setState({ reported: null })
      await resource.refresh()
    },
    async save(signal) {
      await untilChecked(signal)
      const { local, workflow } = store.getState()
      await attempt(local?.graph ?? workflow?.draft_graph ?? null, async () => {
        await finishRegistering()
        signal.throwIfAborted()
        await writeEdits()
        const { draft_version } = current()
        await untilChecked(signal)
        if (current().draft_version !== draft_version) throw new Error(CHANGED_WHILE_SAVING)
        await publish()
      })
    },
    async rename(name) {
      const { draft_graph: graph } = current()
      if (!graph) return
      await attempt(graph, async () => replace(await writeDraft({ ...graph, name })))
    },
    async setActive(active) {
      const { active_version_id: versionId, draft_graph = null } = current()
      if (!versionId) return
      const intent = (isActive: boolean) => `${isActive ? 'activate' : 'deactivate'}:${versionId}`
      const changed = await attempt(draft_graph, () =>
        keys.send(intent(active), (idempotency_key) =>
          api.activation(id, { expected_version_id: versionId, active, idempotency_key }),
        ),
      )
      // An answer that was lost before belongs to a state that is past now.
      keys.settle(intent(!active))
      replace(changed)
      store.setState({
        announcement: active
          ? 'Workflow is active.'
          : 'Workflow is inactive. Existing runs will continue.',
      })
    },
    run: (versionId, inputText) =>
      attempt(current().draft_graph ?? null, () =>
        keys.send(JSON.stringify(['run', versionId, inputText]), (idempotency_key) =>
          api.run(id, {
            expected_version_id: versionId,
            idempotency_key,
            input_text: inputText,
          }),
        ),
      ),
    async remove() {
      try {
        await api.deleteWorkflow(id)
      } catch (failure) {
        // An earlier attempt, whose answer was lost, has done it.
        if (!isNotFound(failure)) throw failure
      }
      setLocal(null)
    },
  }
}

/** Whether the deployment is about to change the record by itself. */
function isMoving(workflow: Workflow, now: number): boolean {
  const { draft_writer, source } = workflow
  if (draft_writer === 'builder' || isRegistering(workflow)) return true
  if (source?.state !== 'bound') return false
  const checkedAt = Date.parse(source.checked_at ?? '')
  return source.validation_state === 'pending' || !(now - checkedAt <= CHECK_EVERY_MS)
}

function noticeOf(conflicts: readonly string[]): string {
  const names = new Intl.ListFormat('en').format(conflicts)
  const text = `${names} changed elsewhere, too. Your version stays here until you save or discard it.`
  return text.charAt(0).toUpperCase() + text.slice(1)
}
