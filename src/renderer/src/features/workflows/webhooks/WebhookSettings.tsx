/*
 * Shows the webhook of a saved workflow version: its address and keys if an endpoint is active, or
 * a button to provision one. Without a saved version there is just a note. SavedWebhook loads the
 * endpoint first and the keys after it, as the keys are asked for only at an active endpoint.
 * Changes go through a desk found by connection and workflow, and refresh then reads everything
 * again.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { copyText } from '@renderer/kit/lib/copyText'
import { isNotFound } from '@renderer/services/loomwell/transport'
import type { WebhookEndpoint } from '@renderer/services/loomwell/workflows/webhooksApi'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { type WebhookDesk, webhookDeskOf } from './createWebhookDesk'
import { WebhookKeys } from './WebhookKeys'
import './WebhookSettings.css'

interface WebhookSettingsProps {
  connection: Connection
  workflowId: string
  /** The saved version, which a webhook starts. Null while something is not saved. */
  versionId: string | null
  /** The workflow may have changed elsewhere. */
  onStale(): void
}

/** Where other programs send what a workflow starts with, and the keys by which they may. */
export function WebhookSettings({ connection, versionId, ...props }: WebhookSettingsProps) {
  // The desk belongs to the workflow and not to the version. SavedWebhook, in contrast, has the
  // version as its key, so a newly saved version starts with a fresh component and loads its
  // endpoint again.
  const desk = webhookDeskOf(connection, props.workflowId)
  return (
    <section className="webhook-settings" aria-label="Webhook settings">
      {versionId === null ? (
        <>
          <h4>Webhook</h4>
          <p>
            Save Webhook settings before provisioning. Draft and non-Webhook sources cannot manage
            keys.
          </p>
        </>
      ) : (
        <SavedWebhook key={versionId} desk={desk} versionId={versionId} onStale={props.onStale} />
      )}
    </section>
  )
}

interface SavedWebhookProps {
  desk: WebhookDesk
  versionId: string
  onStale(): void
}

function SavedWebhook({ desk, versionId, onStale }: SavedWebhookProps) {
  const { api, store } = desk
  const { busy, error } = useStore(store)
  const found = useResource(async (signal) => {
    try {
      return { endpoint: await api.endpoint(signal) }
    } catch (failure) {
      // Not found is an answer and not a failure: it becomes data with a null endpoint, which
      // leads to the button for provisioning. Other failures go on to the resource and appear with
      // a retry.
      if (isNotFound(failure)) return { endpoint: null }
      throw failure
    }
  })
  // Undefined means not loaded, null means that there is none, and an endpoint with a revoked_at
  // is retired. The last two both offer provisioning, with different texts.
  const endpoint = found.data?.endpoint
  const isActive = endpoint != null && endpoint.revoked_at === null
  // Null in place of a loader means there is nothing to load while no active endpoint is known.
  const keys = useResource(isActive ? api.keys : null, { key: endpoint?.id })

  /** Whatever was changed or refused: the next try begins with what is there. */
  function refresh() {
    void found.refresh()
    void keys.refresh()
    // The store is asked directly because refresh also runs after an awaited operation, when the
    // error from the last render may be out of date. A refusal may mean that the workflow itself
    // has changed, so the owner is told only when an error stands.
    if (store.getState().error) onStale()
  }

  return (
    <>
      <header>
        <h4>Webhook</h4>
        {isActive && (
          <Tooltip text="Refresh">
            <IconButton
              variant="borderless"
              size="xs"
              aria-label="Refresh"
              waiting={keys.refreshing}
              onClick={refresh}
            >
              <RefreshCw />
            </IconButton>
          </Tooltip>
        )}
      </header>
      {found.loading && (
        <p className="is-loading" role="status">
          <Spinner /> Loading Webhook settings…
        </p>
      )}
      {found.error && (
        <p role="alert">
          Could not load Webhook settings. The key list is unavailable, not empty.{' '}
          <Button variant="link" onClick={() => void found.refresh()}>
            Retry
          </Button>
        </p>
      )}
      {found.data && !isActive && (
        <>
          <p>
            {endpoint
              ? 'The previous endpoint is retired. Provision a new URL and new keys for this saved Webhook source.'
              : 'No endpoint has been provisioned for this saved Webhook source.'}
          </p>
          <div>
            <Button
              loading={busy === 'provision'}
              onClick={() => void desk.provision(versionId).then(refresh)}
            >
              Provision Webhook
            </Button>
          </div>
        </>
      )}
      {isActive && (
        <>
          <EndpointAddress desk={desk} endpoint={endpoint} />
          <WebhookKeys
            desk={desk}
            versionId={versionId}
            endpoint={endpoint}
            list={keys}
            onChanged={refresh}
          />
        </>
      )}
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </>
  )
}

interface EndpointAddressProps {
  desk: WebhookDesk
  endpoint: WebhookEndpoint
}

function EndpointAddress({ desk: { api }, endpoint }: EndpointAddressProps) {
  // Holds the outcome of the last attempt to copy, and is empty before the first.
  const [status, setStatus] = useState('')
  const url = api.urlOf(endpoint)

  async function copy() {
    // A failed copy is reported in words, and the address stays on the page to be selected by
    // hand.
    try {
      await copyText(url)
      setStatus('Webhook URL copied.')
    } catch {
      setStatus('Could not copy the Webhook URL.')
    }
  }
  return (
    <div className="webhook-address">
      <h5>Saved Webhook endpoint</h5>
      <div>
        <code>{url}</code>
        <Button onClick={() => void copy()}>Copy URL</Button>
      </div>
      <p>
        Requests require the X-API-KEY header and a Content-Type. Do not send secrets in the request
        body or URL.
      </p>
      {status && <p role="status">{status}</p>}
    </div>
  )
}
