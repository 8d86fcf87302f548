import { Button } from '@renderer/kit/controls/Button'
import { MAX_CONNECTORS } from './capabilityPolicy'
import type { ToolOffer } from './toolRows'

interface OfferStatusProps {
  offer: ToolOffer
  error: string
  /** How many connected tool servers the step may use. */
  count: number
  onRetry(): void
}

/** How much is known of the connected tool servers. */
export function OfferStatus({ offer, error, count, onRetry }: OfferStatusProps) {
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
  const isFull = count >= MAX_CONNECTORS && choices.connectors.some(({ available }) => available)
  const text =
    status === 'loading'
      ? 'Loading connected MCPs…'
      : !choices.isSupported
        ? 'This Deployment does not support Workflow MCP access.'
        : isFull && 'A maximum of 100 MCPs can be enabled for one Agent Node.'
  return (
    text && (
      <p className={status === 'loading' ? 'tool-note is-loading' : 'tool-note'} role="status">
        {text}
      </p>
    )
  )
}
