/*
 * Draws the buttons at the end of a row: a worded button while there is something to connect or
 * set up, a reconnect icon otherwise, and a disconnect button where a handler is given. It holds
 * no state; the row decides through the props.
 */
import { RefreshCw } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'

interface ConnectActionsProps {
  label: string
  /** "Connect", or null where it is connected and can only be connected anew. */
  connectLabel: string | null
  /** Why it cannot be connected here. */
  unavailable?: string
  /**
   * One flag covers connecting and disconnecting. Where a disconnect is offered, that button shows
   * the saving, and the worded button shows it just when onDisconnect is absent.
   */
  isSaving: boolean
  onConnect(): void
  /** Absent where there is nothing to disconnect. */
  onDisconnect?: () => Promise<unknown>
}

/**
 * The reason in unavailable is itself what disables connecting, and undefined leaves it enabled.
 * Disconnecting is not affected by it.
 */
export function ConnectActions(props: ConnectActionsProps) {
  const { label, connectLabel, unavailable, isSaving, onConnect, onDisconnect } = props
  return (
    <>
      {connectLabel ? (
        <Button loading={isSaving && !onDisconnect} disabled={unavailable} onClick={onConnect}>
          {connectLabel}
        </Button>
      ) : (
        <IconButton
          variant="borderless"
          aria-label={`Reconnect ${label}`}
          title="Reconnect"
          disabled={unavailable}
          onClick={onConnect}
        >
          <RefreshCw />
        </IconButton>
      )}
      {onDisconnect && (
        <RemovalButton
          verb="Disconnect"
          name={label}
          hasSecret
          isSaving={isSaving}
          onRemove={onDisconnect}
        >
          Loomwell and your agents can no longer use your {label} account.
        </RemovalButton>
      )}
    </>
  )
}
