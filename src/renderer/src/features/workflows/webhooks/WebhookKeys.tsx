/*
 * Lists the API keys of a webhook endpoint and lets a person create and revoke them. Operations go
 * through the desk, whose store holds the typed label, the running operation, its error and any
 * creation that is unsettled or whose secret is lost. The key list and the endpoint come from the
 * parent. After an attempt to create or revoke, onChanged asks the parent to read both again, so
 * nothing here edits the list itself.
 */
import { type FormEvent, type MouseEvent, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { TextField } from '@renderer/kit/controls/TextField'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import {
  isKeyLimitReached,
  MAX_KEY_LABEL,
  type WebhookEndpoint,
  type WebhookKey,
} from '@renderer/services/loomwell/workflows/webhooksApi'
import type { ResourceActions, ResourceState } from '@renderer/services/reading/useResource'
import { TOO_MANY_KEYS, type WebhookDesk } from './createWebhookDesk'

interface WebhookKeysProps {
  desk: WebhookDesk
  versionId: string
  endpoint: WebhookEndpoint
  list: ResourceState<WebhookKey[]> & ResourceActions<WebhookKey[]>
  /** Something was changed, or could not be. */
  onChanged(): void
}

const isActive = ({ revoked_at }: WebhookKey) => revoked_at === null

/** The keys that are accepted at an endpoint. */
export function WebhookKeys({ desk, versionId, endpoint, list, onChanged }: WebhookKeysProps) {
  const { lost } = useStore(desk.store)
  // The key whose revocation is being confirmed, not one that is revoked already; null while the
  // dialog is closed.
  const [revoked, setRevoked] = useState<WebhookKey | null>(null)
  const [showsAll, setShowsAll] = useState(false)
  // Newest first, in a copy, so that the loaded data keeps its order. It stays undefined without a
  // list, which is different from an empty one: neither the "No API keys" text nor the form for a
  // new key appears then.
  const keys = list.data?.toSorted((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))
  const active = keys?.filter(isActive) ?? []

  function startRevoking(key: WebhookKey) {
    // The dialog shows the desk's error, so a message from an earlier operation has to go before
    // it opens.
    desk.clearError()
    setRevoked(key)
  }
  function createAnother({ currentTarget }: MouseEvent) {
    // The focus moves to the label field first, because the button that holds it is part of the
    // notice that disappears once the desk has no lost key.
    currentTarget.closest('.webhook-keys')?.querySelector('input')?.focus()
    desk.leaveLost()
  }
  return (
    <div className="webhook-keys">
      <header>
        <h5>API keys</h5>
        <span>{endpoint.active_key_count} active</span>
        {keys && keys.length > 0 && (
          <Button variant="link" onClick={() => setShowsAll(true)}>
            Show all
          </Button>
        )}
      </header>
      {list.loading && (
        <p className="is-loading" role="status">
          Loading key metadata…
        </p>
      )}
      {list.error && (
        <p role="alert">
          Could not load keys. The list is unavailable, not empty.{' '}
          <Button variant="link" onClick={() => void list.refresh()}>
            Retry
          </Button>
        </p>
      )}
      {keys && active.length === 0 && (
        <p>
          {keys.length === 0 ? 'No API keys.' : 'No active API keys.'} Create a key before
          activating this Workflow.
        </p>
      )}
      {active.length > 0 && (
        <ul>
          {active.map((key) => (
            <KeyRow key={key.id} webhookKey={key} onRevoke={() => startRevoking(key)} />
          ))}
        </ul>
      )}
      {lost && (
        <div className="webhook-lost" role="alert">
          <b>This key was created, but its secret cannot be recovered.</b>
          <p>
            The older key still works. Revoke this inaccessible key or explicitly create another.
          </p>
          <div>
            <Button variant="dangerOutline" onClick={() => startRevoking(lost)}>
              Revoke inaccessible key
            </Button>
            <Button onClick={createAnother}>Create another key</Button>
          </div>
        </div>
      )}
      {keys && (
        <NewKeyForm desk={desk} versionId={versionId} endpoint={endpoint} onChanged={onChanged} />
      )}
      {showsAll && keys && <AllKeys keys={keys} onClose={() => setShowsAll(false)} />}
      {revoked && (
        <RevokeDialog
          desk={desk}
          // After a refusal the next try names its newest revision.
          webhookKey={keys?.find(({ id }) => id === revoked.id) ?? revoked}
          isLast={isActive(revoked) && endpoint.active_key_count === 1}
          onChanged={onChanged}
          onClose={() => setRevoked(null)}
        />
      )}
    </div>
  )
}

const timeText = (time: string) => dateAndTime.format(new Date(time))

interface KeyRowProps {
  webhookKey: WebhookKey
  onRevoke?(): void
}

/**
 * Without onRevoke the row has no button, which is how the list of all keys shows it. A key that
 * was never used reads "Created …", "Not accepted yet", "Active".
 */
function KeyRow({ webhookKey: key, onRevoke }: KeyRowProps) {
  const { created_at, label, last_accepted_at, revoked_at } = key
  const state = [
    `Created ${timeText(created_at)}`,
    last_accepted_at ? `Last accepted ${timeText(last_accepted_at)}` : 'Not accepted yet',
    revoked_at ? `Revoked ${timeText(revoked_at)}` : 'Active',
  ]
  return (
    <li className="webhook-key">
      <div>
        <b>{label}</b>
        {/* No line begins with a point. */}
        <p>{state.join('\u00a0· ')}</p>
      </div>
      {onRevoke && (
        <Button variant="ghost" aria-label={`Revoke ${label}`} onClick={onRevoke}>
          Revoke
        </Button>
      )}
    </li>
  )
}

type NewKeyFormProps = Omit<WebhookKeysProps, 'list'>

function NewKeyForm({ desk, versionId, endpoint, onChanged }: NewKeyFormProps) {
  const { busy, error, label, lost, unsettled } = useStore(desk.store)
  // While a creation is unsettled, its own label is shown and the field is disabled, so that a
  // retry is for the same key and not for something typed since.
  const wanted = unsettled?.label ?? label
  const button = useRef<HTMLButtonElement>(null)
  const isFull = isKeyLimitReached(endpoint)
  // The first obstacle that applies is the one given: the limit, then a lost key, then a missing
  // label. A label of spaces counts as missing. False means that a key can be created.
  const obstacle =
    (isFull && TOO_MANY_KEYS) ||
    (lost && 'Decide first what becomes of the inaccessible key.') ||
    (!wanted.trim() && 'Give the key a label first.')

  async function create(event: FormEvent) {
    event.preventDefault()
    // Checked here as well as on the button. Busy covers the desk's other operations too, so a key
    // can't be created during a revocation.
    if (obstacle || busy) return
    await desk.createKey(versionId)
    // Called without looking at the outcome, since a refused attempt may also mean that the
    // endpoint or the list is out of date. The store is then read directly, because the values
    // from this render are older than the attempt.
    onChanged()
    // Its label can't be changed any more.
    if (desk.store.getState().unsettled) recoverFocus(button.current, button.current?.form)
  }
  return (
    <form className="webhook-new-key" onSubmit={(event) => void create(event)}>
      <TextField
        label="Key label"
        autoComplete="off"
        maxLength={MAX_KEY_LABEL}
        disabled={unsettled !== null}
        readOnly={busy === 'create'}
        value={wanted}
        onChange={({ target }) => desk.type(target.value)}
      />
      <Button ref={button} type="submit" loading={busy === 'create'} disabled={obstacle}>
        {unsettled ? 'Retry key creation' : 'Create key'}
      </Button>
      {isFull && error !== TOO_MANY_KEYS && <p>{TOO_MANY_KEYS}</p>}
      {unsettled && (
        <p>Retry uses the same operation identity, so it cannot silently create another key.</p>
      )}
    </form>
  )
}

interface AllKeysProps {
  keys: readonly WebhookKey[]
  onClose(): void
}

/**
 * Revoked keys appear here as well, unlike in the list above, and none can be revoked from here.
 */
const AllKeys = ({ keys, onClose }: AllKeysProps) => (
  <AppModal
    ariaLabel="All Webhook API keys"
    title="All API keys"
    description="Active and revoked keys for this Webhook endpoint. Secrets cannot be displayed again."
    closeLabel="Close all API keys"
    onClose={onClose}
  >
    <ul className="webhook-all-keys">
      {keys.map((key) => (
        <KeyRow key={key.id} webhookKey={key} />
      ))}
    </ul>
  </AppModal>
)

interface RevokeDialogProps {
  desk: WebhookDesk
  webhookKey: WebhookKey
  isLast: boolean
  onChanged(): void
  onClose(): void
}

function RevokeDialog({ desk, webhookKey, isLast, onChanged, onClose }: RevokeDialogProps) {
  const { busy, error } = useStore(desk.store)
  const { label } = webhookKey

  async function revoke() {
    // The dialog closes only if the desk reports success; otherwise it stays open with the error.
    // The parent reads again in both cases, so a second try can use the key as it is by then.
    if (await desk.revoke(webhookKey)) onClose()
    onChanged()
  }
  return (
    <ConfirmDialog
      danger
      title={`Revoke ${label}?`}
      ariaLabel={`Revoke ${label}`}
      closeLabel="Cancel revocation"
      confirmLabel="Revoke key"
      busy={busy === 'revoke'}
      onConfirm={() => void revoke()}
      onClose={onClose}
    >
      Requests using this key will stop working. Already accepted Runs will continue.
      {isLast && ' This is your last active key.'}
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </ConfirmDialog>
  )
}
