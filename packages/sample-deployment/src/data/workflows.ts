import { isDeepStrictEqual } from 'node:util'
import { isoTime, SECOND, type DeploymentClock } from '../clock.ts'
import { notFound } from '../http/errors.ts'
import { newId, stableId } from '../ids.ts'
import type { Settings } from '../settings.ts'
import { sha256 } from '../sha256.ts'
import type { WorkflowOutput } from './chats.ts'
import { nameOf, type KnowledgeNode } from './knowledge/nodes.ts'
import { actorOf, type KnowledgeStore } from './knowledge/store.ts'
import type { Person } from './people.ts'
import { graphText, readGraph, type WorkflowGraph, type WorkflowIssue } from './workflowGraph.ts'

/** The file that a workflow is written in, and how far the deployment has read it. */
interface WorkflowSource {
  state: 'prepared' | 'source_created' | 'bound' | 'rejected'
  validation_state: 'validated' | 'pending' | 'missing'
  binding_id: string
  document_id: string
  source_path: string
  filename: string
  checked_at: string
  observed_revision: string
  observed_hash: string
  projected_revision: string
  validated_revision: string
}

interface WorkflowVersion {
  id: string
  number: number
  graph: WorkflowGraph
}

export interface Workflow {
  id: string
  user_id: string
  title: string
  status: 'draft' | 'live' | 'paused' | 'completed' | 'archived'
  draft_version: number
  draft_writer: 'builder' | 'user'
  /** The last one that could be read. */
  draft_graph: WorkflowGraph
  draft_yaml: string
  validation: { valid: boolean; issues: WorkflowIssue[]; graph_current: boolean }
  /** The last one is active. */
  versions: WorkflowVersion[]
  has_draft_changes: boolean
  updated_at: string
  /** Missing where workflows are not kept in files. */
  source?: WorkflowSource | null
  /** The file is being made, and whoever repeats this finishes it. */
  pending_operation_id: string | null
}

/** How long the deployment takes to look at a file that somebody has edited. */

export interface WorkflowStore {
  /** Those of one person, or everybody's. */
  of(user?: Person): Workflow[]
  open(id: string, user: Person): Workflow
  /** A draft that was never saved. It takes the place of one with the same id. */
  add(owner: Person, draft: { text: string; id?: string; file?: KnowledgeNode | null }): Workflow
  remove(workflow: Workflow): void
  /** A new version of the draft, whoever wrote it. A workflow in a file is written there, too. */
  write(workflow: Workflow, text: string): void
  /** Makes the draft a version that can run. */
  publish(workflow: Workflow): void
}

export function createWorkflowStore(
  clock: DeploymentClock,
  knowledge: KnowledgeStore,
  person: (id: string) => Person,
  settings: Pick<Settings, 'workflowCheckSeconds'>,
): WorkflowStore {
  let workflows: Workflow[] = []
  const checking = new Set<Workflow>()
  const fileOf = ({ source }: Workflow) =>
    knowledge.nodes.find(({ id }) => id === source?.document_id)

  function take(workflow: Workflow, text: string) {
    const { graph, issues } = readGraph(text)
    Object.assign(workflow, {
      draft_version: workflow.draft_version + 1,
      draft_yaml: text,
      draft_graph: graph ?? workflow.draft_graph,
      title: graph?.name ?? workflow.title,
      validation: { valid: issues.length === 0, issues, graph_current: graph !== null },
      has_draft_changes: !isDeepStrictEqual(graph, workflow.versions.at(-1)?.graph),
      updated_at: isoTime(clock.now()),
    })
  }

  function sourceOf(file: KnowledgeNode, binding_id: string): WorkflowSource {
    const { content, id, path, revision } = file
    return {
      state: 'bound',
      validation_state: 'validated',
      binding_id,
      document_id: id,
      source_path: path,
      filename: nameOf(path),
      checked_at: isoTime(clock.now()),
      observed_revision: revision,
      observed_hash: sha256(content),
      projected_revision: revision,
      validated_revision: revision,
    }
  }

  /** What somebody wrote into the file becomes the draft a moment after it was noticed. */
  function lookAtFile(workflow: Workflow) {
    const { source } = workflow
    if (source?.state !== 'bound' || checking.has(workflow)) return
    const file = fileOf(workflow)
    source.checked_at = isoTime(clock.now())
    if (!file) source.validation_state = 'missing'
    else if (file.revision !== source.observed_revision) {
      source.validation_state = 'pending'
      checking.add(workflow)
      clock.after(settings.workflowCheckSeconds * SECOND, () => {
        checking.delete(workflow)
        take(workflow, file.content)
        workflow.source = sourceOf(file, source.binding_id)
      })
    }
  }

  return {
    of(user) {
      workflows.forEach(lookAtFile)
      return workflows.filter(({ user_id }) => !user || user_id === user.id)
    },
    open(id, user) {
      const workflow = workflows.find((each) => each.id === id && each.user_id === user.id)
      if (!workflow) throw notFound('No such workflow')
      lookAtFile(workflow)
      return workflow
    },
    add(owner, { text, id = newId(), file }) {
      const { graph, issues } = readGraph(text)
      if (!graph) throw new Error(`A workflow that cannot be read: ${JSON.stringify(issues)}`)
      const workflow: Workflow = {
        id,
        user_id: owner.id,
        title: graph.name,
        status: 'draft',
        draft_version: 1,
        draft_writer: 'user',
        draft_graph: graph,
        draft_yaml: text,
        validation: { valid: issues.length === 0, issues, graph_current: true },
        versions: [],
        has_draft_changes: true,
        updated_at: isoTime(clock.now()),
        source: file && sourceOf(file, stableId(`binding ${id}`)),
        pending_operation_id: null,
      }
      workflows = [...workflows.filter((each) => each.id !== id), workflow]
      return workflow
    },
    remove(workflow) {
      workflows = workflows.filter((each) => each !== workflow)
    },
    write(workflow, text) {
      take(workflow, text)
      const file = workflow.source?.state === 'bound' && fileOf(workflow)
      if (!file || !workflow.source) return
      knowledge.commit(file, graphText(workflow.draft_graph), actorOf(person(workflow.user_id)))
      workflow.source = sourceOf(file, workflow.source.binding_id)
    },
    publish(workflow) {
      const number = (workflow.versions.at(-1)?.number ?? 0) + 1
      workflow.versions.push({ id: newId(), number, graph: workflow.draft_graph })
      workflow.has_draft_changes = false
      workflow.updated_at = isoTime(clock.now())
    },
  }
}

/** A workflow as its owner gets it. */
export function workflowRecord(workflow: Workflow) {
  const { user_id: _owner, versions, pending_operation_id: _pending, ...record } = workflow
  const active = versions.at(-1)
  return {
    ...record,
    active_version_id: active?.id ?? null,
    active_version_number: active?.number ?? null,
    saved_trigger_kind: active?.graph.trigger.type ?? null,
  }
}

/** How an answer names a workflow that its turn wrote. */
export function outputOf(
  { id, source, title, validation }: Workflow,
  action: 'created' | 'edited',
): WorkflowOutput {
  const state = {
    workflow_id: id,
    title,
    action,
    validation_state: validation.valid ? ('validated' as const) : ('invalid' as const),
    issue_count: validation.issues.length,
  }
  if (!source) return { availability: 'draft', ...state }
  const { binding_id, document_id, observed_revision, source_path } = source
  return {
    availability: 'available',
    ...state,
    binding_id,
    document_id,
    source_path,
    observed_revision,
  }
}

/** A binding whose file nobody may read any more. */
export const lostWorkflow: WorkflowOutput = {
  availability: 'unavailable',
  workflow_id: stableId('workflow lost'),
  binding_id: stableId('binding lost'),
}
