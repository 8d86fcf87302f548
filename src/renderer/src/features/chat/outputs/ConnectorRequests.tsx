/*
 * Shows a card for each application an agent asks for, and connects it in place or leads to its
 * settings. Progress is kept per request id in the list component, which passes it down to the
 * cards. Once at least one application is connected, a button offers to go on with a prompt about
 * those connected so far.
 */
import { Settings } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import {
  type ConnectorConnectionRequest,
  ActivityIcon,
  isActivityImage,
} from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { StatusPill, type StatusPillProps } from '@renderer/kit/controls/StatusPill'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import {
  connectConnector,
  connectorConnectsInline,
  connectorContinuePrompt,
} from './connectConnector'
import './outputs.css'

/**
 * What has happened to a request since it was shown; how things stood before is in the request's
 * own `statusAtRequest`.
 */
interface RequestState {
  phase: 'pending' | 'connecting' | 'connected'
  account: string | null
  /**
   * Empty unless the last attempt failed.
   */
  error: string
}

/**
 * Stands for requests without an entry, and is the base of every update.
 */
const IDLE: RequestState = { phase: 'pending', account: null, error: '' }

interface ConnectorRequestsProps {
  requests: readonly ConnectorConnectionRequest[]
  /** Returns whether the prompt was taken. */
  onContinue: (prompt: string) => boolean
}

/** The applications that an agent needs, to be connected on the spot. */
export function ConnectorRequests({ requests, onContinue }: ConnectorRequestsProps) {
  const connection = useConnection()
  const openSettings = useConnectorSettings()
  const [states, setStates] = useState<ReadonlyMap<string, RequestState>>(new Map())
  // Takes the answer of `onContinue`: if the prompt was not taken, the button stays for another
  // try.
  const [hasContinued, setHasContinued] = useState(false)
  const stateOf = ({ requestId }: ConnectorConnectionRequest) => states.get(requestId) ?? IDLE
  const connected = requests.filter((request) => stateOf(request).phase === 'connected')
  // Null until the Continue button is rendered, which takes a first connected request.
  const next = useRef<HTMLButtonElement>(null)
  // The button that connected one has gone.
  useEffect(() => recoverFocus(next.current), [connected.length])

  async function connect(request: ConnectorConnectionRequest) {
    if (!connection) return
    // Starts from `IDLE`, not from the previous state, so a new attempt clears the old error. The
    // updater works on the latest map, because several requests may be connecting at once, and
    // copies it so that React sees a change.
    const show = (state: Partial<RequestState>) =>
      setStates((now) => new Map(now).set(request.requestId, { ...IDLE, ...state }))
    show({ phase: 'connecting' })
    try {
      const outcome = await connectConnector(connection, request)
      // An outcome other than connected is no error: the empty state puts the card back to
      // pending, ready for another press.
      show(outcome.kind === 'connected' ? { phase: 'connected', account: outcome.account } : {})
    } catch (failure) {
      // The phase falls back to pending, so the button returns next to the message.
      show({ error: failureMessage(failure, 'Connection failed. Please try again.') })
    }
  }

  return (
    <div className="connector-requests">
      {requests.map((request) => (
        <ConnectorRequestCard
          key={request.requestId}
          request={request}
          {...stateOf(request)}
          canConnectInline={connection !== null && connectorConnectsInline(request)}
          onConnect={() => void connect(request)}
          onOpenSettings={() => openSettings(request)}
        />
      ))}
      {connected.length > 0 && !hasContinued && (
        <Button
          ref={next}
          variant="affirmative"
          waiting={requests.some((request) => stateOf(request).phase === 'connecting')}
          onClick={() => setHasContinued(onContinue(connectorContinuePrompt(connected)))}
        >
          Continue
        </Button>
      )}
    </div>
  )
}

/** Opens the settings where an application is connected; closing them leads back here. */
function useConnectorSettings() {
  const navigate = useNavigate()
  // The key of the current history entry travels along as state, which tells the settings where to
  // return to.
  const { key } = useLocation()
  return ({ settingsSection, connectorKey }: ConnectorConnectionRequest) => {
    // Encodes the values for the address. Without a section, the connector key `calendar` gives
    // `section=apps&connector=calendar`.
    const query = new URLSearchParams({
      section: settingsSection || 'apps',
      connector: connectorKey,
    })
    navigate(`/settings?${query}`, { state: { settingsReturnKey: key } })
  }
}

interface ConnectorRequestCardProps extends RequestState {
  request: ConnectorConnectionRequest
  /**
   * When false, the card offers only the way to the settings, as a more prominent button.
   */
  canConnectInline: boolean
  onConnect: () => void
  onOpenSettings: () => void
}

function ConnectorRequestCard({
  request,
  phase,
  account,
  error,
  canConnectInline,
  onConnect,
  onOpenSettings,
}: ConnectorRequestCardProps) {
  const { connectorKey, connectKind, label, reason } = request
  // Null for a pending request with no special status, and then no pill is drawn.
  const status = statusOf(request, phase)
  // An app toggle is turned on rather than signed in to, so no account line is shown for it.
  const isToggle = connectKind === 'workspace_app_toggle'
  return (
    <section
      className="message-output"
      aria-label={`Connect ${label}`}
      data-connector-key={connectorKey}
      data-connect-kind={connectKind}
    >
      <ConnectorLogo
        name={label}
        logoKey={connectKind === 'microsoft_oauth' ? 'outlook' : connectorKey}
      />
      <h3>
        {label}
        {status && <StatusPill tone={status.tone}>{status.children}</StatusPill>}
      </h3>
      {reason && <small>{reason}</small>}
      {phase === 'connected' && !isToggle && account && <small>{`Connected as ${account}`}</small>}
      {error && <p role="alert">{error}</p>}
      {phase !== 'connected' && (
        <div className="message-output-actions">
          {canConnectInline && (
            <ConsentButton loading={phase === 'connecting'} onClick={onConnect}>
              {connectButtonLabel(request, phase === 'connecting')}
            </ConsentButton>
          )}
          <IconButton
            variant={canConnectInline ? 'borderless' : 'default'}
            size="sm"
            aria-label="Open Settings"
            title="Open Settings"
            waiting={phase === 'connecting'}
            onClick={onOpenSettings}
          >
            <Settings />
          </IconButton>
        </div>
      )}
    </section>
  )
}

function statusOf(
  { connectKind, statusAtRequest }: ConnectorConnectionRequest,
  phase: RequestState['phase'],
): StatusPillProps | null {
  // Checked first, because `statusAtRequest` does not change afterwards: a request that came with
  // `needs_reconnect` must read "Connected" once that is done.
  if (phase === 'connected')
    return {
      tone: 'good',
      children: connectKind === 'workspace_app_toggle' ? 'Turned on' : 'Connected',
    }
  // Both remaining statuses apply while connecting too, so the pill stays until the attempt
  // succeeds.
  if (statusAtRequest === 'needs_reconnect') return { tone: 'warn', children: 'Reconnect required' }
  return statusAtRequest === 'turned_off' ? { children: 'Turned off' } : null
}

function connectButtonLabel(
  { connectKind, statusAtRequest }: ConnectorConnectionRequest,
  isConnecting: boolean,
): string {
  // The toggle goes before the reconnect check, so an app toggle reads "Turn on" whatever its
  // status was.
  if (connectKind === 'workspace_app_toggle') return isConnecting ? 'Turning on…' : 'Turn on'
  if (statusAtRequest === 'needs_reconnect') return isConnecting ? 'Reconnecting…' : 'Reconnect'
  return isConnecting ? 'Connecting…' : 'Connect'
}

interface ConnectorLogoProps {
  name: string
  logoKey: string
}

/** The mark of an application, else the first letter of its name. */
const ConnectorLogo = ({ name, logoKey }: ConnectorLogoProps) =>
  isActivityImage(logoKey) ? (
    <ActivityIcon iconKey={logoKey} />
  ) : (
    <span className="connector-letter" aria-hidden="true">
      {name.trim().charAt(0).toUpperCase() || '?'}
    </span>
  )
