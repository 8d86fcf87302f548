import { z } from 'zod'
import { isoTime } from '../clock.ts'
import type { Person } from '../data/people.ts'
import type { Workflow } from '../data/workflows.ts'
import { conflict, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { wholeNumber } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

/** Workflows as far as chats and the inbox show them, and whether blueprints can be installed. */
export function workflowRoutes({ signedIn }: Routes, { clock, data, idempotent }: World) {
  const { knowledge } = data
  function workflowOf(id: string, user: Person): Workflow {
    const workflow = data.workflows.find((each) => each.id === id && each.user_id === user.id)
    if (!workflow) throw notFound('No such workflow')
    return workflow
  }
  const workflowRecord = ({ user_id: _owner, ...workflow }: Workflow) => ({ workflow })
  const protocol = z.strictObject({ protocol: wholeNumber.optional() })
  signedIn.get('/workflows/:id/workspace', { query: protocol }, ({ param, user }) =>
    workflowRecord(workflowOf(param('id'), user)),
  )
  const saving = z.strictObject({
    expected_draft_version: z.int(),
    idempotency_key: z.string().min(1),
    expected_source_revision: z.string().optional(),
    expected_source_hash: z.string().optional(),
  })
  signedIn.post(
    '/workflows/:id/save',
    { body: saving, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflowOf(param('id'), user)
      return idempotent.once(`${workflow.id} save`, body.idempotency_key, body, () =>
        save(workflow, body),
      )
    },
  )
  function save(workflow: Workflow, expected: z.output<typeof saving>) {
    const { draft_version, source, validation } = workflow
    const file = knowledge.nodes.find(({ id }) => id === source?.document_id)
    if (
      expected.expected_draft_version !== draft_version ||
      expected.expected_source_revision !== source?.observed_revision ||
      expected.expected_source_hash !== source?.observed_hash ||
      file?.revision !== source?.observed_revision
    ) {
      throw conflict('The draft has changed since')
    }
    if (!validation.valid) throw conflict('The draft has mistakes')
    return workflowRecord(
      Object.assign(workflow, {
        has_draft_changes: false,
        active_version_id: newId(),
        active_version_number: (workflow.active_version_number ?? 0) + 1,
        updated_at: isoTime(clock.now()),
      }),
    )
  }

  signedIn.get('/blueprints/status', {}, () => ({
    installed: false,
    configured: false,
    enabled: false,
    reachable: false,
    repository_protocol_version: null,
    loomwell_scaffold_v1: false,
    review_content_v1: false,
    state: 'not_installed',
  }))
}
