import { type FormEvent, useEffect, useState } from 'react'
import { latest } from '@shared/async/latest'
import { normalizeDeploymentBaseUrl } from '@shared/loomwellProtocol'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { LoadingLabel } from '@renderer/kit/controls/LoadingLabel'
import { checkDeployment, DeploymentAddressField } from '@renderer/features/signIn'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { usePlatform } from '@renderer/services/session/platform'
import { useInstanceRoster } from '@renderer/services/session/useInstanceRoster'

/** Asks for the address of a further deployment, and goes there once it has answered. */
export function AddDeploymentModal({ onClose }: { onClose(): void }) {
  const platform = usePlatform()
  const { add } = useInstanceRoster()
  const [url, setUrl] = useState('')
  const [error, setError] = useState('')
  const [step, setStep] = useState<'typing' | 'checking' | 'adding'>('typing')
  const [nextCheck] = useState(latest)
  useEffect(() => nextCheck.abort, [nextCheck])

  async function submit(event: FormEvent) {
    event.preventDefault()
    const signal = nextCheck()
    setError('')
    try {
      const baseUrl = normalizeDeploymentBaseUrl(url)
      setStep('checking')
      await checkDeployment(baseUrl, platform, signal)
      setStep('adding')
      await add({ baseUrl })
      onClose()
    } catch (failure) {
      if (signal.aborted) return
      setError(failureMessage(failure, 'Unable to add deployment.'))
      setStep('typing')
    }
  }

  return (
    <AppModal
      ariaLabel="Add deployment"
      title="Add deployment"
      description="Enter the Loomwell URL for the deployment you want to add. Your admin will provide this."
      closeOnBackdrop
      onClose={step === 'adding' ? undefined : onClose}
    >
      <form noValidate onSubmit={submit}>
        <DeploymentAddressField
          autoFocus
          value={url}
          error={error}
          // A disabled field would drop the focus, and with it the next attempt.
          readOnly={step !== 'typing'}
          onChange={setUrl}
        />
        <div className="app-modal-actions">
          <Button type="submit" variant="primary" waiting={step !== 'typing'}>
            {step === 'typing' ? 'Continue' : <LoadingLabel label="Connecting" />}
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
