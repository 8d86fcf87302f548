import { having, nullable, number, text } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'
import type { WorkflowGraph } from './graph'
import { isWorkflowRun, type WorkflowRun } from './runRecords'
import { admitWorkflow, admitWorkflows, type Workflow } from './workflow'

/** 3 where the deployment triggers workflows by it. */
export type WorkflowProtocol = 2 | 3

/** Refused when the draft or its source have changed since. */
export interface SaveRequest {
  expected_draft_version: number
  /** The same for every try. */
  idempotency_key: string
  expected_source_revision?: string
  expected_source_hash?: string
}

interface CentreQuery {
  before?: string | null
  search?: string
  /** "all" leaves none out. */
  status?: string
}

export interface CommandCentrePage {
  items: { workflow: Workflow; latest_run: WorkflowRun | null }[]
  next_cursor: string | null
  summary: { total: number; active: number; running: number; needs_attention: number }
}

const hasWorkflow = having({ workflow: isRecord })
const hasWorkflows = having({ workflows: Array.isArray })
const isCentrePage = having(
  {
    items: Array.isArray,
    summary: having({ total: number, active: number, running: number, needs_attention: number }),
  },
  { next_cursor: nullable(text) },
)

/** A workflow with whatever was begun with its document and has not been finished. */
export interface WorkflowSourceState {
  workflow: Workflow
  pending_operation_id: string | null
}

const workflowOf = (answer: unknown): Workflow => admitWorkflow(admit(answer, hasWorkflow).workflow)

const sourceStateOf = (answer: unknown): WorkflowSourceState => ({
  workflow: workflowOf(answer),
  pending_operation_id: (isRecord(answer) && textOf(answer.pending_operation_id)) || null,
})

function centreItem(value: unknown): CommandCentrePage['items'] {
  if (!isRecord(value)) return []
  const [workflow] = admitWorkflows([value.workflow])
  const latest_run = isWorkflowRun(value.latest_run) ? value.latest_run : null
  return workflow ? [{ workflow, latest_run }] : []
}

/** Workflows themselves: their drafts, the versions made of these, and what starts one. */
export function workflowRequests(
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  protocol: WorkflowProtocol,
) {
  /** These requests name only the newer protocol. */
  const query = protocol === 3 ? '?protocol=3' : ''
  const pathOf = (id: string, action = '') => `/workflows/${encodeSegment(id)}${action}${query}`
  const post = (path: string, jsonBody?: object) =>
    fetchLoomwellJson(path, { method: 'POST', jsonBody })

  return {
    async list(signal?: AbortSignal): Promise<Workflow[]> {
      const answer = await fetchLoomwellJson(`/workflows${query}`, { signal })
      return admitWorkflows(admit(answer, hasWorkflows).workflows)
    },

    /** One page of all workflows, each with its newest run. */
    async centre(
      { before, search, status }: CentreQuery,
      signal?: AbortSignal,
    ): Promise<CommandCentrePage> {
      const filters = formQuery({
        protocol: protocol === 3 ? 3 : undefined,
        before,
        search: search || undefined,
        workflow_status: status === 'all' ? undefined : status,
      })
      const answer = await fetchLoomwellJson(`/workflow-command-centre${filters}`, { signal })
      const { items, summary, next_cursor } = admit(answer, isCentrePage)
      return { items: items.flatMap(centreItem), summary, next_cursor: next_cursor ?? null }
    },

    async create(idempotency_key: string): Promise<Workflow> {
      return workflowOf(await post(`/workflows${query}`, { idempotency_key }))
    },

    async workflow(id: string, signal?: AbortSignal): Promise<Workflow> {
      return workflowOf(await fetchLoomwellJson(pathOf(id, '/workspace'), { signal }))
    },

    /** Replaces the draft, unless another version of it is there by now. */
    async updateDraft(
      id: string,
      request: { graph: WorkflowGraph; expected_draft_version: number; idempotency_key: string },
    ): Promise<Workflow> {
      const { graph, ...expected } = request
      const jsonBody = { ...expected, draft_yaml: JSON.stringify(graph) }
      return workflowOf(
        await fetchLoomwellJson(pathOf(id, '/draft'), { method: 'PATCH', jsonBody }),
      )
    },

    /** Makes the draft a version that can run. */
    async save(id: string, request: SaveRequest): Promise<Workflow> {
      return workflowOf(await post(pathOf(id, '/save'), request))
    },

    /** Whether its trigger starts runs. */
    async activation(
      id: string,
      request: { expected_version_id: string; active: boolean; idempotency_key: string },
    ): Promise<Workflow> {
      return workflowOf(await post(pathOf(id, '/activation'), request))
    },

    /** Starts the saved version once. What a webhook would bring comes as text. */
    async run(
      id: string,
      request: { expected_version_id: string; idempotency_key: string; input_text?: string },
    ): Promise<WorkflowRun> {
      return admit(await post(pathOf(id, '/run'), request), isWorkflowRun)
    },

    async deleteWorkflow(id: string): Promise<void> {
      await fetchLoomwellJson(pathOf(id), { method: 'DELETE' })
    },

    async source(id: string, signal?: AbortSignal): Promise<WorkflowSourceState> {
      return sourceStateOf(
        await fetchLoomwellJson(`/workflows/${encodeSegment(id)}/source`, { signal }),
      )
    },

    /** Finishes what was begun. */
    async recoverSource(id: string, operation_id: string): Promise<WorkflowSourceState> {
      return sourceStateOf(
        await post(`/workflows/${encodeSegment(id)}/source/recover`, { operation_id }),
      )
    },
  }
}
