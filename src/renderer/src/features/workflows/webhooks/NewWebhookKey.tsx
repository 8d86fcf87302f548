/*
 * Shows the secrets waiting in the connection's store, one dialog at a time, starting with the
 * first. Closing calls the store's dismiss, and the dialog follows what the store then holds. The
 * number of waiting secrets serves as the dialog's key, so the next secret gets a fresh dialog
 * without the previous copy message.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { copyText } from '@renderer/kit/lib/copyText'
import type { Connection } from '@renderer/services/session/connection'
import { type NewSecret, newSecretsOf } from './newSecrets'
import './NewWebhookKey.css'

/** Shows the secret of a new key wherever the person is by then, until they have it. */
export function NewWebhookKey({ connection }: { connection: Connection }) {
  const { dismiss, store } = newSecretsOf(connection)
  const secrets = useStore(store)
  // With nothing waiting this is undefined, and nothing is drawn.
  const [first] = secrets
  return first && <SecretDialog key={secrets.length} {...first} onClose={dismiss} />
}

interface SecretDialogProps extends NewSecret {
  onClose(): void
}

function SecretDialog({ label, secret, onClose }: SecretDialogProps) {
  const [status, setStatus] = useState('')

  async function copy() {
    // Copying never closes the dialog. If it fails, the secret is still there to be selected by
    // hand; Escape is switched off for the same reason, as a closed secret can't be shown again.
    try {
      await copyText(secret)
      setStatus('Secret copied.')
    } catch {
      setStatus('Could not copy the secret.')
    }
  }
  return (
    <AppModal
      ariaLabel="One-time Webhook key"
      title="New API key"
      description="Store this key securely. It cannot be displayed again."
      closeLabel="Close one-time key"
      closeOnEscape={false}
      onClose={onClose}
    >
      <div className="new-webhook-key">
        <b>{label}</b>
        <code>{secret}</code>
        <p>Store this key now. It cannot be displayed again.</p>
        <p role="status">{status}</p>
      </div>
      <div className="app-modal-actions">
        <Button onClick={() => void copy()}>Copy</Button>
        <Button variant="primary" onClick={onClose}>
          Done
        </Button>
      </div>
    </AppModal>
  )
}
