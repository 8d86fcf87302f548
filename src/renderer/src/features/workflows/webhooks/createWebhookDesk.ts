import { withTimeLimit } from '@shared/async/timeLimit'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { isOutcomeUnknown, LoomwellHttpError } from '@renderer/services/loomwell/transport'
import {
  createWorkflowWebhooksApi,
  type WebhookKey,
  type WorkflowWebhooksApi,
} from '@renderer/services/loomwell/workflows/webhooksApi'
import type { Connection } from '@renderer/services/session/connection'
import { onePerName } from '@renderer/services/session/onePerConnection'
import { CHANGE_LIMIT_MS } from '@renderer/services/saving/useDeploymentSaving'
import { type NewSecret, newSecretsOf } from './newSecrets'

/** A key that was asked for, and the version that it is for. */
interface WantedKey {
  label: string
  versionId: string
}

interface WebhookDeskState {
  busy: 'provision' | 'create' | 'revoke' | null
  /** Why the last change failed. */
  error: string
  /** What is typed for the next key. */
  label: string
  /** Nobody knows whether it was made. Only the same request can find out. */
  unsettled: WantedKey | null
  /** It was made, and its secret got lost on the way. */
  lost: WebhookKey | null
}

/** What somebody changes at the webhook of a workflow. It goes on when the panel is closed. */
export interface WebhookDesk {
  readonly api: WorkflowWebhooksApi
  readonly store: ReadableStore<WebhookDeskState>
  type(label: string): void
  /** These never fail: the state tells what went wrong. */
  provision(versionId: string): Promise<void>
  /** Makes the key that was typed, or the one that is not settled yet. */
  createKey(versionId: string): Promise<void>
  /** Resolves with whether the key is gone. */
  revoke(key: WebhookKey): Promise<boolean>
  /** The person makes another key in place of the lost one. */
  leaveLost(): void
  clearError(): void
}

export const webhookDeskOf = onePerName(createWebhookDesk)

export const TOO_MANY_KEYS =
  'The active key limit has been reached. Revoke a key only after its sender has migrated.'

const FAILURES: Readonly<Record<number, string>> = {
  409: 'The saved Webhook source changed. Refresh the Workflow before trying again.',
  429: TOO_MANY_KEYS,
}
const wordFailure = (failure: unknown) =>
  (failure instanceof LoomwellHttpError && FAILURES[failure.httpStatus]) ||
  'Webhook settings could not be updated. Retry to try again.'

function createWebhookDesk(connection: Connection, workflowId: string): WebhookDesk {
  const api = createWorkflowWebhooksApi(connection.transport, workflowId)
  const operations = {
    provision: createIntentKeys(),
    create: createIntentKeys(),
    revoke: createIntentKeys(),
  }
  const secrets = newSecretsOf(connection)
  const store = createStore<WebhookDeskState>()(() => ({
    busy: null,
    error: '',
    label: '',
    unsettled: null,
    lost: null,
  }))

  /** Sent again after a lost answer, a change is the same one. */
  async function change<Answer>(
    busy: 'provision' | 'create' | 'revoke',
    intent: readonly unknown[],
    write: (operationId: string) => Promise<Answer>,
  ): Promise<Answer> {
    store.setState({ busy, error: '' })
    try {
      // A server that stays silent locks neither the panel nor the way to another deployment.
      return await operations[busy].send(JSON.stringify(intent), (operationId) =>
        withTimeLimit(connection.clock, CHANGE_LIMIT_MS, () => write(operationId)),
      )
    } catch (failure) {
      store.setState({ error: wordFailure(failure) })
      throw failure
    } finally {
      store.setState({ busy: null })
    }
  }

  async function create(wanted: WantedKey): Promise<NewSecret | null> {
    const { label, versionId } = wanted
    try {
      const { key, secret } = await change('create', [label, versionId], (operationId) =>
        api.createKey(label, versionId, operationId),
      )
      store.setState({ label: '', unsettled: null, lost: secret === null ? key : null })
      return secret === null ? null : { label, secret }
    } catch (failure) {
      store.setState({ unsettled: isOutcomeUnknown(failure) ? wanted : null })
      return null
    }
  }

  return {
    api,
    store,
    type: (label) => store.setState({ label }),
    leaveLost: () => store.setState({ lost: null, label: '' }),
    clearError: () => store.setState({ error: '' }),
    async provision(versionId) {
      if (store.getState().busy) return
      const provision = (operationId: string) => api.provision(versionId, operationId)
      await change('provision', [versionId], provision).catch(() => null)
    },
    async createKey(versionId) {
      const { busy, label, unsettled } = store.getState()
      if (busy) return
      const creation = create(unsettled ?? { label: label.trim(), versionId })
      secrets.expect(creation)
      await creation
    },
    async revoke(key) {
      const { busy, lost, unsettled } = store.getState()
      if (busy) return false
      try {
        await change('revoke', [key.id, key.revision], (id) => api.revokeKey(key, id))
      } catch {
        return false
      }
      if (lost?.id === key.id) store.setState({ lost: null })
      if (unsettled?.label === key.label) {
        // Whoever revokes it has seen that it was made.
        operations.create.settle()
        store.setState({ unsettled: null })
      }
      return true
    },
  }
}
