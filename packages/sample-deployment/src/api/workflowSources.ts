/*
 * Tells how a workflow is bound to its file and settles an operation left pending there. Both
 * routes open the workflow for the person and end in `answer`, which refuses one whose source is
 * undefined.
 */
import { z } from 'zod'
import { workflowRecord, type Workflow } from '../data/workflows.ts'
import { conflict, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import type { World } from '../world.ts'

/** How the file of a workflow is bound to it, and what of that was begun and never finished. */
export function workflowSourceRoutes({ signedIn }: Routes, { data: { workflows } }: World) {
  function answer(workflow: Workflow) {
    if (workflow.source === undefined) throw notFound('This workflow is kept in no file')
    const { pending_operation_id, source } = workflow
    return { workflow: workflowRecord(workflow), source, pending_operation_id }
  }
  signedIn.get('/workflows/:id/source', {}, ({ param, user }) =>
    answer(workflows.open(param('id'), user)),
  )
  const recovery = z.strictObject({ operation_id: z.string() })
  signedIn.post('/workflows/:id/source/recover', { body: recovery }, ({ body, param, user }) => {
    const workflow = workflows.open(param('id'), user)
    // The caller has to name the very operation that is pending. Once settled, the field is null
    // and matches no id, so a second call gets the conflict.
    if (body.operation_id !== workflow.pending_operation_id) throw conflict('Nothing was begun')
    workflow.pending_operation_id = null
    if (workflow.source) workflow.source.state = 'bound'
    return answer(workflow)
  })
}
