/*
 * Shows at most one note about the tool servers. An error comes first and offers a retry, then
 * loading, then missing support, and last the limit on connectors.
 */
import type { JsonRecord } from '@shared/json/records'
import { Button } from '@renderer/kit/controls/Button'
import { whyFull } from './capabilityPolicy'
import type { ToolOffer } from './toolRows'

interface OfferStatusProps {
  offer: ToolOffer
  error: string
  policy: JsonRecord
  onRetry(): void
}

/** How much is known of the connected tool servers. */
export function OfferStatus({ offer, error, policy, onRetry }: OfferStatusProps) {
  const { choices, status } = offer
  if (error) {
    return (
      <p className="tool-note" role="alert">
        {error}{' '}
        <Button variant="link" onClick={onRetry}>
          Retry
        </Button>
      </p>
    )
  }
  // Becomes false when no connector is available or fewer than 100 are on, and then nothing is
  // rendered.
  const text =
    status === 'loading'
      ? 'Loading connected MCPs…'
      : !choices.isSupported
        ? 'This Deployment does not support Workflow MCP access.'
        : choices.connectors.some(({ available }) => available) && whyFull(policy)
  return (
    text && (
      <p className={status === 'loading' ? 'tool-note is-loading' : 'tool-note'} role="status">
        {text}
      </p>
    )
  )
}
