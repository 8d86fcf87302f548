import { type FormEvent, useState } from 'react'
import { normalizeDeploymentBaseUrl } from '@shared/loomwellProtocol'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { LoadingLabel } from '@renderer/kit/controls/LoadingLabel'
import { DeploymentAddressField } from '@renderer/features/signIn'

interface AddDeploymentModalProps {
  /** Gets the deployment's origin. */
  onConnect(baseUrl: string): Promise<unknown>
  onClose(): void
}

/** Asks for the address of a further deployment. */
export function AddDeploymentModal({ onConnect, onClose }: AddDeploymentModalProps) {
  const [url, setUrl] = useState('')
  const [error, setError] = useState('')
  const [isBusy, setIsBusy] = useState(false)

  async function submit(event: FormEvent) {
    event.preventDefault()
    setError('')
    let step = 'Invalid URL.'
    try {
      const baseUrl = normalizeDeploymentBaseUrl(url)
      step = 'Unable to add deployment.'
      setIsBusy(true)
      await onConnect(baseUrl)
      onClose()
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || step)
      setIsBusy(false)
    }
  }

  return (
    <AppModal
      ariaLabel="Add deployment"
      title="Add deployment"
      description="Enter the Loomwell URL for the deployment you want to add. Your admin will provide this."
      closeOnBackdrop
      onClose={isBusy ? undefined : onClose}
    >
      <form noValidate onSubmit={submit}>
        <DeploymentAddressField
          autoFocus
          value={url}
          error={error}
          // A disabled field would drop the focus, and with it the next attempt.
          readOnly={isBusy}
          onChange={setUrl}
        />
        <footer className="app-modal-actions">
          <Button type="submit" variant="primary" disabled={isBusy}>
            {isBusy ? <LoadingLabel label="Connecting" /> : 'Continue'}
          </Button>
        </footer>
      </form>
    </AppModal>
  )
}
