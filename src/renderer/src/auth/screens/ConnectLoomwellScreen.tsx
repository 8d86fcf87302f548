import type { FormEvent } from 'react'
import type { PublicInstance } from '@shared/bridge'
import { Button } from '@renderer/components/common/Button'
import { FormMessage } from '@renderer/components/common/FormMessage'
import { TextField } from '@renderer/components/common/TextField'

interface ConnectLoomwellScreenProps {
  mode: 'form' | 'checking_session' | 'connection_failed'
  url: string
  error: string
  isBusy: boolean
  onSubmit(event: FormEvent): void
  onUrlChange(url: string): void
  onBack?: () => void
  onRetry(): void
  onAddAnother(): void
  otherDeployments: readonly PublicInstance[]
  onSwitchDeployment(instanceId: string): void
  statusMessage?: string
}

export function ConnectLoomwellScreen(props: ConnectLoomwellScreenProps) {
  const { mode, url, error, isBusy, onSubmit, onUrlChange, onBack, onRetry, statusMessage } = props
  return (
    <section aria-label="Connect to Loomwell">
      {onBack && <Button onClick={onBack}>Back</Button>}
      {statusMessage && <p>{statusMessage}</p>}
      {mode === 'connection_failed' && <Button onClick={onRetry}>Try again</Button>}
      {mode === 'form' && (
        <form onSubmit={onSubmit}>
          <TextField
            label="Loomwell URL"
            value={url}
            onChange={({ target }) => onUrlChange(target.value)}
          />
          <Button type="submit" disabled={isBusy}>
            Continue
          </Button>
        </form>
      )}
      {error && <FormMessage role="alert">{error}</FormMessage>}
    </section>
  )
}
