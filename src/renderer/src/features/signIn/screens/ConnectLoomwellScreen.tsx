/*
 * Shows one of three views, chosen by mode: the form for an address, the wait for a session, or
 * the failed connection with its ways out. The parent owns the mode, address and error, and learns
 * through callbacks what the person chose. The form wears the default branding, the other two that
 * of useBranding. A locked keychain changes the words of those two, but not of the form.
 */
import { ArrowRight } from 'lucide-react'
import type { FormEvent } from 'react'
import type { PublicInstance } from '@shared/bridge'
import { BrandMark, useBranding } from '@renderer/features/branding'
import { Button } from '@renderer/kit/controls/Button'
import { DeploymentAddressField } from './DeploymentAddressField'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { LoadingLabel } from '@renderer/kit/controls/LoadingLabel'
import { DEFAULT_BRANDING } from '@renderer/services/session/branding'
import { originOf } from '../deployments/rosterRunner'
import { AuthDivider } from './AuthDivider'
import { AuthScreen } from './AuthScreen'
import './ConnectLoomwellScreen.css'
import { useFormFocus } from './useFormFocus'

interface ConnectLoomwellScreenProps {
  /**
   * The parent moves between these; nothing in this component changes the mode.
   */
  mode: 'form' | 'checking_session' | 'connection_failed'
  /**
   * The content of the address field in the form; elsewhere a detail under the name, and only
   * until the branding is resolved.
   */
  url: string
  /**
   * Reaches the form and the failed connection. It is not shown while a session is checked.
   */
  error: string
  isBusy: boolean
  onSubmit(event: FormEvent): void
  onUrlChange(url: string): void
  /** Without it there is nothing to go back to. */
  onBack?: () => void
  onRetry(): void
  onAddAnother(): void
  /** Those that somebody is signed in to. */
  otherDeployments: readonly PublicInstance[]
  onSwitchDeployment(instanceId: string): void
  /** What is being done, while a session is checked. */
  statusMessage?: string
  /** That is why there is no session yet. */
  isKeychainLocked: boolean
}

const NAME = 'Connect to Loomwell'
/**
 * Has the same shape as LOCKED, so that either can be spread into AuthScreen as heading and text.
 */
const UNREACHABLE = {
  heading: 'Unable to connect',
  text: 'We couldn’t reach this Deployment. Your saved session is still here.',
}
const LOCKED = {
  heading: 'Your keyring is locked',
  text: 'Your sign-in is kept there. Unlock the keyring of this computer to go on.',
}

/** Where people say which deployment they work with, and wait for it. */
export function ConnectLoomwellScreen({
  mode,
  url,
  isBusy,
  onBack,
  statusMessage = 'Connecting to server and restoring saved session.',
  isKeychainLocked,
  ...props
}: ConnectLoomwellScreenProps) {
  // Called ahead of the switch, because hooks have to run in the same order whichever mode is
  // shown.
  const branding = useBranding()
  // Shared by the two views that concern a deployment already chosen. The label keeps the screen's
  // accessible name the same while the visible heading changes.
  const saved = { label: NAME, branding, detail: branding.resolved ? null : url }

  switch (mode) {
    case 'form':
      return (
        <AuthScreen
          label={NAME}
          back={
            onBack && {
              label: 'Back to your other deployments',
              onClick: onBack,
              waiting: isBusy,
            }
          }
          branding={DEFAULT_BRANDING}
          heading="Enter your Loomwell URL"
          text="Your Admin will provide you with this."
        >
          <AddressForm url={url} isBusy={isBusy} {...props} />
        </AuthScreen>
      )
    // Unlike in the form, the way back does not wait for isBusy, so people can leave while the
    // check runs. The button has no handler and just shows the progress.
    case 'checking_session':
      return (
        <AuthScreen
          {...saved}
          back={onBack && { label: 'Back from connecting', onClick: onBack }}
          heading={isKeychainLocked ? LOCKED.heading : 'Checking your session'}
          text={isKeychainLocked ? LOCKED.text : statusMessage}
          className="auth-checking"
        >
          <div className="auth-form">
            <Button variant="primary" size="lg" block waiting>
              <LoadingLabel label="Checking session" />
            </Button>
          </div>
        </AuthScreen>
      )
    // Has no back arrow even if onBack is given: the buttons and the list below are the ways out.
    // An error is still shown when the heading speaks of the keyring.
    case 'connection_failed':
      return (
        <AuthScreen {...saved} {...(isKeychainLocked ? LOCKED : UNREACHABLE)}>
          <FailedConnection {...props} />
        </AuthScreen>
      )
  }
}

/**
 * Taken from the screen's props, so the types cannot drift apart. The spread above passes more
 * than these, and AddressForm ignores the rest.
 */
type AddressFormProps = Pick<
  ConnectLoomwellScreenProps,
  'url' | 'error' | 'isBusy' | 'onSubmit' | 'onUrlChange'
>

/**
 * While busy, the field is disabled and the button waits, so the address stays as it was
 * submitted.
 */
function AddressForm({ url, error, isBusy, onSubmit, onUrlChange }: AddressFormProps) {
  const form = useFormFocus(isBusy)
  return (
    <form ref={form} className="auth-form" noValidate onSubmit={onSubmit}>
      <DeploymentAddressField value={url} error={error} disabled={isBusy} onChange={onUrlChange} />
      <Button type="submit" variant="primary" size="lg" block waiting={isBusy}>
        {isBusy ? <LoadingLabel label="Connecting" /> : 'Continue'}
      </Button>
    </form>
  )
}

type FailedConnectionProps = Pick<
  ConnectLoomwellScreenProps,
  'error' | 'onRetry' | 'onAddAnother' | 'otherDeployments' | 'onSwitchDeployment'
>

/**
 * Offers a retry first, then another deployment, then the saved ones. With an empty list the whole
 * group is left out, divider and label included, and an empty error leaves no alert behind.
 */
function FailedConnection({
  error,
  onRetry,
  onAddAnother,
  otherDeployments,
  onSwitchDeployment,
}: FailedConnectionProps) {
  return (
    <div className="auth-form">
      {error && (
        <FormMessage role="alert" className="auth-notice">
          {error}
        </FormMessage>
      )}
      <Button variant="neutral" size="lg" block onClick={onRetry}>
        Try again
      </Button>
      <Button variant="primary" size="lg" block onClick={onAddAnother}>
        Connect to another Deployment
      </Button>
      {otherDeployments.length > 0 && (
        <div className="saved-deployments" role="group" aria-label="Other saved Deployments">
          <AuthDivider label="Other deployments" />
          {otherDeployments.map((deployment) => (
            <SavedDeployment
              key={deployment.id}
              deployment={deployment}
              onClick={() => onSwitchDeployment(deployment.id)}
            />
          ))}
        </div>
      )}
    </div>
  )
}

interface SavedDeploymentProps {
  deployment: PublicInstance
  /**
   * Takes no id, as the list above has already bound that of its deployment.
   */
  onClick(): void
}

/**
 * The aria-label replaces the texts inside as the accessible name: a deployment called Acme is
 * announced as "Switch to Acme". The explicit type keeps the button from submitting a form around
 * it.
 */
const SavedDeployment = ({ deployment, onClick }: SavedDeploymentProps) => (
  <button
    type="button"
    className="saved-deployment"
    aria-label={`Switch to ${deployment.displayName}`}
    onClick={onClick}
  >
    <BrandMark logoUrl={deployment.logoUrl} appName={deployment.displayName} />
    <span className="saved-deployment-names">
      <span className="saved-deployment-name">{deployment.displayName}</span>
      <span className="saved-deployment-address">{originOf(deployment)}</span>
    </span>
    <ArrowRight />
  </button>
)
