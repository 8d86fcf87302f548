/*
 * Assembles the workflow calls for a deployment without a command centre out of shared request
 * builders and a few requests of its own. Listing, creating and the calls about runs are handed on
 * unchanged from workflowRequests and runRequests. The others build their path with pathOf, and
 * those that return a workflow read their answer through workflowOf; validation has an answer of
 * its own shape.
 */
import { flag, having, listOf } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { encodeSegment } from '@shared/loomwellProtocol'
import { admit, withReadableRows } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'
import type { WorkflowGraph } from './graph'
import { runRequests } from './runRequests'
import { admitWorkflow, isWorkflowIssue, type Workflow } from './workflow'
import { workflowRequests } from './workflowRequests'

const hasWorkflow = having({ workflow: isRecord })
const isValidation = having({ valid: flag, issues: listOf(isWorkflowIssue) })

interface DraftChange {
  /** Refused when there is a newer one. */
  expected_draft_version: number
  /** The same for every try. */
  idempotency_key: string
}

export type OlderWorkflowApi = ReturnType<typeof createOlderWorkflowApi>

/**
 * Workflows of deployments that have no command centre yet. What is published there is in service at once, and no
 * request names a protocol.
 */
export function createOlderWorkflowApi(transport: Pick<LoomwellTransport, 'fetchLoomwellJson'>) {
  const { fetchLoomwellJson } = transport
  const { create, list } = workflowRequests(transport, 2)
  const { command, events, getRun, runs } = runRequests(transport)
  const pathOf = (id: string) => `/workflows/${encodeSegment(id)}`
  // Checks in two steps: the answer must hold a record under workflow, then admitWorkflow judges
  // that record.
  const workflowOf = (answer: unknown): Workflow =>
    admitWorkflow(admit(answer, hasWorkflow).workflow)

  return {
    list,
    create,
    runs,
    getRun,
    events,
    command,

    async workflow(id: string, signal?: AbortSignal): Promise<Workflow> {
      return workflowOf(await fetchLoomwellJson(pathOf(id), { signal }))
    },

    async updateDraft(id: string, graph: WorkflowGraph, change: DraftChange): Promise<Workflow> {
      // JSON text is also valid YAML, which lets the graph go into draft_yaml without a YAML
      // writer.
      const jsonBody = { ...change, draft_yaml: JSON.stringify(graph, null, 2) }
      const request = { method: 'PATCH', jsonBody } as const
      return workflowOf(await fetchLoomwellJson(`${pathOf(id)}/draft`, request))
    },

    async validateDraft(id: string, expected_draft_version: number, signal?: AbortSignal) {
      const request = { method: 'POST', jsonBody: { expected_draft_version }, signal } as const
      const answer = await fetchLoomwellJson(`${pathOf(id)}/draft/validate`, request)
      // The issue rows go through withReadableRows first, since isValidation refuses the whole
      // answer for one bad row.
      return admit(withReadableRows(answer, { issues: isWorkflowIssue }), isValidation)
    },

    // Sends no graph, only the draft version and the key, so an edit has to be saved with
    // updateDraft before.
    async publish(id: string, jsonBody: DraftChange): Promise<Workflow> {
      const request = { method: 'POST', jsonBody } as const
      return workflowOf(await fetchLoomwellJson(`${pathOf(id)}/publish`, request))
    },
  }
}
