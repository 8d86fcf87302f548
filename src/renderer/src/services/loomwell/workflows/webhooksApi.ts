import {
  type Checked,
  filledText,
  flag,
  having,
  isNull,
  isTime,
  listOf,
  nullable,
  safeInteger,
  text,
  textOfLength,
  where,
  wholeNumber,
} from '@shared/json/checks'
import { isUuid } from '@shared/ids/uuid'
import { encodeSegment } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'

const MAX_ACTIVE_KEYS = 10
export const MAX_KEY_LABEL = 80

const isEndpoint = where(
  having({
    id: isUuid,
    workflow_id: text,
    path: text,
    /** Set once another trigger was saved: nobody listens there any more. */
    revoked_at: nullable(isTime),
    active_key_count: wholeNumber(0, MAX_ACTIVE_KEYS),
  }),
  ({ id, path }) => path === `/public/webhooks/workflow/${id}`,
)
/** Where other programs send what a workflow starts with. */
export type WebhookEndpoint = Checked<typeof isEndpoint>

const isLabel = where(textOfLength(1, MAX_KEY_LABEL), (label) => label.trim() !== '')
const isKey = having({
  id: isUuid,
  label: isLabel,
  revision: safeInteger(),
  created_at: isTime,
  revoked_at: nullable(isTime),
  last_accepted_at: nullable(isTime),
})
/** One of the keys that are accepted there. Its secret is known to nobody but its owner. */
export type WebhookKey = Checked<typeof isKey>

const hasKeys = where(
  having({ keys: listOf(isKey) }),
  ({ keys }) => new Set(keys.map(({ id }) => id)).size === keys.length,
)
const isWithSecret = having({ key: isKey, secret: filledText, secret_unavailable: flag })
const isWithoutSecret = having({ key: isKey, secret: isNull, secret_unavailable: flag })
const hasKey = having({ key: isKey })

const MALFORMED = 'Webhook service returned malformed data.'

export const isKeyLimitReached = ({ active_key_count }: WebhookEndpoint): boolean =>
  active_key_count >= MAX_ACTIVE_KEYS

export type WorkflowWebhooksApi = ReturnType<typeof createWorkflowWebhooksApi>

/** The webhook of one workflow. Each change names its operation, and happens once, however often it is sent. */
export function createWorkflowWebhooksApi(
  { apiBase, fetchLoomwellJson }: Pick<LoomwellTransport, 'apiBase' | 'fetchLoomwellJson'>,
  workflowId: string,
) {
  const pathOf = (rest = '') => `/workflows/${encodeSegment(workflowId)}/webhook${rest}?protocol=3`
  const post = (path: string, jsonBody: object) =>
    fetchLoomwellJson(path, { method: 'POST', jsonBody })
  const isOwnEndpoint = where(isEndpoint, ({ workflow_id }) => workflow_id === workflowId)

  return {
    /** Fails with "not found" when there is none. */
    async endpoint(signal?: AbortSignal): Promise<WebhookEndpoint> {
      return admit(await fetchLoomwellJson(pathOf(), { signal }), isOwnEndpoint, MALFORMED)
    },
    async provision(expected_version_id: string, operation_id: string): Promise<WebhookEndpoint> {
      const answer = await post(pathOf(), { expected_version_id, operation_id })
      return admit(answer, isOwnEndpoint, MALFORMED)
    },
    async keys(signal?: AbortSignal): Promise<WebhookKey[]> {
      const answer = await fetchLoomwellJson(pathOf('/keys'), { signal })
      return admit(answer, hasKeys, MALFORMED).keys
    },
    /** The secret comes once: null when an earlier answer had it. */
    async createKey(
      label: string,
      expected_version_id: string,
      operation_id: string,
    ): Promise<{ key: WebhookKey; secret: string | null }> {
      const answer = await post(pathOf('/keys'), { label, expected_version_id, operation_id })
      const isCreated = where(
        (value): value is Checked<typeof isWithSecret> | Checked<typeof isWithoutSecret> =>
          isWithSecret(value) || isWithoutSecret(value),
        ({ key, secret, secret_unavailable }) =>
          key.label === label && secret_unavailable === (secret === null),
      )
      const { key, secret } = admit(answer, isCreated, MALFORMED)
      return { key, secret }
    },
    async revokeKey({ id, revision }: WebhookKey, operation_id: string): Promise<WebhookKey> {
      const path = pathOf(`/keys/${encodeSegment(id)}/revoke`)
      const answer = await post(path, { expected_revision: revision, operation_id })
      const isRevoked = where(hasKey, ({ key }) => key.id === id)
      return admit(answer, isRevoked, MALFORMED).key
    },
    /** What senders have to be told. */
    urlOf: ({ path }: WebhookEndpoint): string => new URL(path, apiBase).href,
  }
}
