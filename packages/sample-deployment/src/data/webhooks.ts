/*
 * Keeps webhook endpoints and their keys in an array that lasts as long as the store. A workflow
 * is found through its newest endpoint, and that lookup also retires the endpoint when the trigger
 * has changed, so `addKey` and `revoke`, which both go through it, can write to it as well.
 * `admit` comes from the other side, with an endpoint's ID and the hash of a secret. The two
 * record functions shape endpoints and keys for output.
 */
import { isoTime, type DeploymentClock } from '../clock.ts'
import { ApiError, notFound } from '../http/errors.ts'
import { newId, newSecret } from '../ids.ts'
import { sha256 } from '../sha256.ts'
import type { Workflow } from './workflows.ts'

interface WebhookKey {
  id: string
  label: string
  /** The secret itself is kept nowhere. */
  secret_hash: string
  revision: number
  created_at: string
  revoked_at: string | null
  last_accepted_at: string | null
}

/** The address to which other programs send what a workflow starts with. */
interface WebhookEndpoint {
  id: string
  workflow_id: string
  /** The number of the version for which it was made. */
  version: number
  revoked_at: string | null
  keys: WebhookKey[]
}

const MAX_KEYS = 10

export interface WebhookStore {
  /** The newest one of a workflow. It is retired once the workflow was saved with another trigger. */
  endpoint(workflow: Workflow): WebhookEndpoint
  provision(workflow: Workflow): WebhookEndpoint
  addKey(workflow: Workflow, label: string): { key: WebhookKey; secret: string }
  revoke(workflow: Workflow, keyId: string): WebhookKey
  /** Whoever sends something has to know an endpoint and the secret of one of its keys. */
  admit(endpointId: string, secret: string): WebhookEndpoint
}

const isActive = ({ revoked_at }: WebhookKey) => revoked_at === null

export function createWebhookStore(clock: DeploymentClock): WebhookStore {
  const endpoints: WebhookEndpoint[] = []
  const now = () => isoTime(clock.now())

  const store: WebhookStore = {
    endpoint(workflow) {
      const endpoint = endpoints.findLast(({ workflow_id }) => workflow_id === workflow.id)
      if (!endpoint) throw notFound('No endpoint has been provisioned')
      // Looks at each later version, not just the last. An endpoint made for version 2 is retired
      // by a schedule in version 3, even if version 4 has a webhook again.
      const hasOtherTrigger = workflow.versions.some(
        ({ graph, number }) => number > endpoint.version && graph.trigger.type !== 'webhook',
      )
      // Keeps the time at which the retirement was first noticed.
      if (hasOtherTrigger) endpoint.revoked_at ??= now()
      return endpoint
    },
    provision(workflow) {
      // Without a saved version this is 0, so that version 1 already counts as later.
      const version = workflow.versions.at(-1)?.number ?? 0
      const endpoint = {
        id: newId(),
        workflow_id: workflow.id,
        version,
        revoked_at: null,
        keys: [],
      }
      // Older endpoints stay in the list. `findLast` makes this one the workflow's current
      // endpoint.
      endpoints.push(endpoint)
      return endpoint
    },
    addKey(workflow, label) {
      const { keys } = store.endpoint(workflow)
      // Revoked keys do not count, so revoking one makes room. The tenth active key is accepted,
      // the eleventh is not.
      if (keys.filter(isActive).length >= MAX_KEYS) throw new ApiError(429, 'Too many active keys')
      const secret = newSecret()
      const key: WebhookKey = {
        id: newId(),
        label,
        secret_hash: sha256(secret),
        revision: 1,
        created_at: now(),
        revoked_at: null,
        last_accepted_at: null,
      }
      keys.push(key)
      // The caller has to pass the secret on now, since the key holds just its hash.
      return { key, secret }
    },
    revoke(workflow, keyId) {
      const key = store.endpoint(workflow).keys.find(({ id }) => id === keyId)
      if (!key) throw notFound('No such key')
      // A second revocation keeps the first time but still raises the revision.
      key.revoked_at ??= now()
      key.revision += 1
      return key
    },
    admit(endpointId, secret) {
      const endpoint = endpoints.find(({ id }) => id === endpointId)
      // An unknown endpoint and a retired one get the same answer.
      if (!endpoint || endpoint.revoked_at) throw notFound()
      const hash = sha256(secret)
      // A revoked key is passed over here and so fails just as a wrong secret does.
      const key = endpoint.keys.find((each) => isActive(each) && each.secret_hash === hash)
      if (!key) throw new ApiError(401, 'Send a valid X-API-KEY header')
      key.last_accepted_at = now()
      return endpoint
    },
  }
  return store
}

export const endpointRecord = ({ id, keys, revoked_at, workflow_id }: WebhookEndpoint) => ({
  id,
  workflow_id,
  path: `/public/webhooks/workflow/${id}`,
  revoked_at,
  active_key_count: keys.filter(isActive).length,
})

export const keyRecord = ({ secret_hash: _secret, ...key }: WebhookKey) => key
