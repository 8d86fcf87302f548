/*
 * Manages the webhook and keys of a workflow for signed-in people, and lets other programs start
 * the workflow through one public route. The changes by people run inside `idempotent.once` under
 * their `operation_id`; making an endpoint or a key also needs a saved version that a webhook
 * starts. The public route settles admission, content type, size and the workflow's status in that
 * order, and starts a run only after all four.
 */
import { z } from 'zod'
import { endpointRecord, keyRecord } from '../data/webhooks.ts'
import type { Workflow } from '../data/workflows.ts'
import { isWorkflowInput } from '../data/workflowRuns/input.ts'
import { ApiError, conflict, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import type { World } from '../world.ts'

const protocol = z.strictObject({ protocol: z.literal('3') })
const operation_id = z.uuid()

/** Where other programs send what a workflow starts with, and the keys by which they may. */
export function workflowWebhookRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { webhooks, workflows } = data

  /** Endpoints and keys belong to a version that a webhook starts. */
  function requireSource(workflow: Workflow, expected: string) {
    // The last saved version counts, not the draft. A workflow that was never saved has none and
    // gets the conflict.
    const saved = workflow.versions.at(-1)
    if (saved?.id === expected && saved.graph.trigger.type === 'webhook') return
    throw conflict('The saved source has changed since', { code: 'stale_revision' })
  }
  // For adding and revoking keys. The two reading routes ask `webhooks.endpoint` directly, so a
  // retired endpoint does not fail there for being retired.
  const current = (workflow: Workflow) => {
    const endpoint = webhooks.endpoint(workflow)
    if (endpoint.revoked_at) throw notFound('This endpoint is retired')
    return endpoint
  }

  signedIn.get('/workflows/:id/webhook', { query: protocol }, ({ param, user }) =>
    endpointRecord(webhooks.endpoint(workflows.open(param('id'), user))),
  )
  const provisioning = z.strictObject({ expected_version_id: z.string(), operation_id })
  signedIn.post(
    '/workflows/:id/webhook',
    { body: provisioning, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} webhook`, body.operation_id, body, () => {
        requireSource(workflow, body.expected_version_id)
        return endpointRecord(webhooks.provision(workflow))
      })
    },
  )

  signedIn.get('/workflows/:id/webhook/keys', { query: protocol }, ({ param, user }) => ({
    keys: webhooks.endpoint(workflows.open(param('id'), user)).keys.map(keyRecord),
  }))
  // Trimming comes before the length checks, so blanks alone are refused and the 80 characters are
  // counted without outer blanks.
  const creation = provisioning.extend({ label: z.string().trim().min(1).max(80) })
  signedIn.post(
    '/workflows/:id/webhook/keys',
    { body: creation, query: protocol },
    async ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      /** Only the first answer has it. */
      let secret: string | null = null
      // The callback returns the key alone and puts the secret into the outer variable. If a
      // repeated operation is answered without running the callback, `secret` stays null and the
      // client is told that it is unavailable. The await has to finish before `secret` is read.
      const key = await idempotent.once(`${workflow.id} key`, body.operation_id, body, () => {
        requireSource(workflow, body.expected_version_id)
        current(workflow)
        const added = webhooks.addKey(workflow, body.label)
        secret = added.secret
        return added.key
      })
      return { key: keyRecord(key), secret, secret_unavailable: secret === null }
    },
  )
  const revocation = z.strictObject({ expected_revision: z.int(), operation_id })
  signedIn.post(
    '/workflows/:id/webhook/keys/:keyId/revoke',
    { body: revocation, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} revocation`, body.operation_id, body, () => {
        const key = current(workflow).keys.find(({ id }) => id === param('keyId'))
        // A client that saw revision 1 cannot revoke a key that is now at 2. An unknown key skips
        // this test and is left to `webhooks.revoke`.
        if (key && key.revision !== body.expected_revision) throw conflict('The key has changed')
        return { key: keyRecord(webhooks.revoke(workflow, param('keyId'))) }
      })
    },
  )
}

/** The way in for other programs. It stands beside the API, and nobody signs in to it. */
export function publicWebhookRoutes({ open }: Routes, { data }: World) {
  const { webhooks, workflowRuns, workflows } = data
  open.post(
    '/webhooks/workflow/:id',
    { body: z.instanceof(Uint8Array).optional(), bytes: true },
    ({ body, header, param }) => {
      // Comes first, so that a refusal here is given before any word on the body or on the
      // workflow. A missing header is passed on as an empty key.
      const { workflow_id } = webhooks.admit(param('id'), header('x-api-key') ?? '')
      if (!header('content-type')) throw new ApiError(415, 'Send a Content-Type')
      // A missing body becomes an empty text, so the size check below deals with it too. Bytes are
      // read as UTF-8.
      const input_text = Buffer.from(body ?? []).toString()
      if (!isWorkflowInput(input_text)) throw new ApiError(413, 'Send 1 byte to 32 KiB of text')
      // Called without a person, since nobody is signed in; the workflow is found by the id that
      // `admit` returned.
      const workflow = workflows.of().find(({ id }) => id === workflow_id)
      if (workflow?.status !== 'live') throw conflict('This workflow is not active')
      const run = workflowRuns.start(workflow, { source_kind: 'webhook', input_text })
      const headers = { 'content-type': 'application/json' }
      // Builds the response by hand to give status 202: the run was accepted, and the caller gets
      // its id, not its result.
      return new Response(JSON.stringify({ run_id: run.id }), { status: 202, headers })
    },
  )
}
