import { uniqueId } from '@shared/ids/uniqueId'
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import { runStartsOf } from '@renderer/features/workflowRuns'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { whenPageCloses } from '@renderer/kit/lib/whenPageCloses'
import { intentKeysOf } from '@renderer/services/saving/intentKeys'
import { isConflict, isNotFound } from '@renderer/services/loomwell/transport'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { type Workflow, workflowSourceReady } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { onePerName } from '@renderer/services/session/onePerConnection'
import { createResource, type Resource } from '@renderer/services/reading/useResource'
import { createLocalEdits, type LocalEdits } from './createLocalEdits'
import { isDraftCurrent, isRegistering, needsRewrite, type ReportedIssues } from './editorView'
import { NotYetError, refusedIssues } from './saveFailure'

interface WorkflowEditorState {
  /** As the deployment has it. */
  workflow: Workflow | null
  /** Null unless a request was refused for them. */
  reported: ReportedIssues | null
  /** For screen readers: what has been done. */
  announcement: string
}

/** One workflow with the edits of a person. */
export interface WorkflowEditor {
  readonly store: ReadableStore<WorkflowEditorState>
  readonly edits: Pick<LocalEdits, 'store' | 'select'>
  readonly resource: Resource<Workflow>
  start(): () => void
  edit(graph: WorkflowGraph): void
  discard(): void
  refresh(): Promise<void>
  /** Makes a version of the draft, with all edits. */
  save(signal: AbortSignal): Promise<void>
  rename(name: string, signal: AbortSignal): Promise<void>
  setActive(isActive: boolean): Promise<void>
  run(versionId: string, inputText?: string): Promise<WorkflowRun>
  remove(): Promise<void>
}

const POLL_MS = 2000
const CHECK_EVERY_MS = 60_000
const CHANGED_WHILE_SAVING =
  'The Workflow changed while saving. Review it, then Save changes again.'

/** The one whose page was left while it was saving. */
const busyEditorOf = onePerName((): { editor: WorkflowEditor | null } => ({ editor: null }))

/** Whoever comes back while something is being saved finds the same editor: edits have one writer. */
export const openWorkflowEditor = (
  connection: Connection,
  api: WorkflowWorkspaceApi,
  id: string,
): WorkflowEditor =>
  busyEditorOf(connection, id).editor ?? createWorkflowEditor(connection, api, id)

function createWorkflowEditor(
  connection: Connection,
  api: WorkflowWorkspaceApi,
  id: string,
): WorkflowEditor {
  const { clock } = connection
  const keys = intentKeysOf(connection, `version of workflow ${id}`)
  const edits = createLocalEdits(connection, id)
  const left = busyEditorOf(connection, id)
  let isOpen = false
  let saveCount = 0
  const store = createStore<WorkflowEditorState>()(() => ({
    workflow: null,
    reported: null,
    announcement: '',
  }))
  const localGraph = () => edits.store.getState().local?.graph

  const resource = createResource<Workflow>(connection, {
    load: (signal) => api.workflow(id, signal),
    pollMs: (workflow) => (isMoving(workflow, clock.now()) ? POLL_MS : null),
  })

  /** The newest record. Its draft becomes the one on which the edits stand. */
  function take(workflow: Workflow) {
    const isOther = store.getState().workflow?.draft_version !== workflow.draft_version
    store.setState({ workflow, ...(isOther && { reported: null }) })
    if (isDraftCurrent(workflow) && workflow.draft_graph) edits.moveTo(workflow.draft_graph)
  }
  // Not ended with the page: what was begun there goes on with the newest record.
  resource.store.subscribe(({ data }, { data: before }) => {
    if (data && data !== before) take(data)
  })

  function current(): Workflow {
    const { workflow } = store.getState()
    if (!workflow) throw new Error('The Workflow has not been loaded yet.')
    return workflow
  }

  /** Members that an answer leaves out are as they were. One that comes late may be older than what is known. */
  async function replace(answer: Workflow): Promise<Workflow> {
    const known = current()
    if (answer.draft_version < known.draft_version) await resource.refresh()
    else resource.replace({ ...known, ...answer })
    return current()
  }

  /** After a conflict the next attempt goes out with what the deployment has now. */
  async function attempt<Result>(graph: WorkflowGraph | null, act: () => Promise<Result>) {
    store.setState({ reported: null, announcement: '' })
    try {
      return await act()
    } catch (failure) {
      if (isConflict(failure)) await resource.refresh()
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
    const workflow = current()
    const graph = localGraph() ?? (needsRewrite(workflow) ? workflow.draft_graph : null)
    if (!graph || !isDraftCurrent(workflow)) return
    edits.markSent()
    const written = await writeDraft(graph)
    edits.markArrived(graph)
    await replace({ ...written, has_draft_changes: true })
  }

  /** Whoever has begun to make the file of a workflow may have been interrupted. */
  async function finishRegistering() {
    const workflow = current()
    if (!isRegistering(workflow)) return
    let state = await api.source(id)
    const { pending_operation_id: operation } = state
    if (operation) state = await api.recoverSource(id, operation)
    if (state.workflow.id !== id) {
      throw new NotYetError('The Workflow changed. Refresh before saving.')
    }
    const isSame = state.workflow.draft_yaml === workflow.draft_yaml
    await replace(state.workflow)
    if (!isSame) throw new NotYetError(CHANGED_WHILE_SAVING)
  }

  async function publish() {
    const { draft_version, source } = current()
    if (source && source.state !== 'bound' && source.state !== 'rejected') {
      throw new NotYetError(
        'The Workflow is still being registered. Try Save changes again shortly.',
      )
    }
    const isBound = source?.state === 'bound'
    if (isBound && !workflowSourceReady(source)) throw new NotYetError(CHANGED_WHILE_SAVING)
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
    const { active_version_number: version } = await replace(saved)
    store.setState({
      announcement: version
        ? `Workflow saved as version ${version}.`
        : 'Workflow changes published as a saved version.',
    })
  }

  /** What a lost answer would have said of the edits before these. */
  async function learnWhatArrived() {
    const { local } = edits.store.getState()
    const last = local?.sent?.at(-1)
    if (last && !hasSameContent(last, local?.graph)) await resource.refresh()
  }

  async function save(signal: AbortSignal) {
    await untilChecked(signal)
    await learnWhatArrived()
    await attempt(localGraph() ?? current().draft_graph ?? null, async () => {
      await finishRegistering()
      signal.throwIfAborted()
      await writeEdits()
      // Whoever was told that no answer came may have gone on editing.
      signal.throwIfAborted()
      const { draft_version } = current()
      await untilChecked(signal)
      if (current().draft_version !== draft_version) throw new NotYetError(CHANGED_WHILE_SAVING)
      await publish()
    })
  }

  const editor: WorkflowEditor = {
    store,
    edits,
    resource,
    start() {
      const stop = resource.start()
      isOpen = true
      void edits.restore()
      const stopKeeping = whenPageCloses(edits.keep)
      return () => {
        stop()
        stopKeeping()
        isOpen = false
        if (saveCount > 0) left.editor = editor
        if (edits.store.getState().local) edits.keep()
      }
    },
    edit(graph) {
      const { draft_graph } = current()
      if (!draft_graph) return
      store.setState({ reported: null })
      edits.edit(draft_graph, graph)
    },
    discard() {
      edits.discard()
      store.setState({ reported: null })
      void resource.refresh()
    },
    async refresh() {
      store.setState({ reported: null })
      await resource.refresh()
    },
    async save(signal) {
      saveCount += 1
      try {
        await save(signal)
      } finally {
        saveCount -= 1
        if (saveCount === 0 && left.editor === editor) left.editor = null
        // The next editor begins with what this one leaves.
        if (!isOpen) edits.keep()
      }
    },
    async rename(name, signal) {
      await untilChecked(signal)
      const { draft_graph: graph } = current()
      if (!graph) return
      await attempt(graph, async () => replace(await writeDraft({ ...graph, name })))
    },
    async setActive(active) {
      const { active_version_id: versionId, draft_graph = null } = current()
      if (!versionId) return
      // A kept key would bring back the first answer, although a colleague may have switched it since.
      const request = { expected_version_id: versionId, active, idempotency_key: uniqueId() }
      await replace(await attempt(draft_graph, () => api.activation(id, request)))
      store.setState({
        announcement: active
          ? 'Workflow is active.'
          : 'Workflow is inactive. Existing runs will continue.',
      })
    },
    run: (versionId, inputText) =>
      attempt(current().draft_graph ?? null, () =>
        runStartsOf(connection).send(
          id,
          JSON.stringify([versionId, inputText]),
          (idempotency_key) =>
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
      edits.discard()
    },
  }
  return editor
}

/** Whether the deployment is about to change the record by itself. */
function isMoving(workflow: Workflow, now: number): boolean {
  const { draft_writer, source } = workflow
  if (draft_writer === 'builder' || isRegistering(workflow)) return true
  if (source?.state !== 'bound') return false
  const checkedAt = Date.parse(source.checked_at ?? '')
  return source.validation_state === 'pending' || !(now - checkedAt <= CHECK_EVERY_MS)
}
