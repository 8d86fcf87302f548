/*
 * Draws one image search provider in one of two shapes, chosen by its installed flag. Without
 * installation there is a single Install button; with it come a status, an on/off switch, a key
 * button and a removal. Switching and removing go through useToolProvider, which works on the
 * shared list of image providers, while everything about the key is left to the parent through
 * onRequestKey.
 */
import { KeyRound } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import type { ToolProvider } from '@renderer/services/loomwell/integrations/integrationRecords'
import { useToolProvider } from '../../useToolProvider'
import type { Applications } from '../applicationsOf'

interface ImageProviderRowProps {
  applications: Applications
  provider: ToolProvider
  /**
   * Serves both "Install" and "Set API key", so the receiver has to cope with a provider that is
   * not installed yet as well as with one whose key is being replaced.
   */
  onRequestKey(): void
}

/** A service in which the assistant searches for pictures. */
export function ImageProviderRow({ applications, provider, onRequestKey }: ImageProviderRowProps) {
  const { imageProviders, notices } = applications
  const { app_key, label, installed, configured, enabled } = provider
  // Both actions get the shared list and notices, so the row keeps no copy of the provider and
  // shows whatever the next props say.
  const { toggle, remove } = useToolProvider(imageProviders, provider, notices)

  return (
    <AppRow
      label={label}
      logoKey={app_key}
      status={installed && <ProviderStatus {...provider} />}
      description={app_key === 'pexels' ? <AboutPexels /> : 'Stock photo search for the assistant.'}
      actions={
        installed ? (
          <>
            <SavedToggle
              checked={enabled}
              label={[`Enable ${label}`, `Disable ${label}`]}
              onSave={toggle}
            />
            <IconButton
              variant="borderless"
              aria-label={`Set API key for ${label}`}
              title="Set API key"
              onClick={onRequestKey}
            >
              <KeyRound />
            </IconButton>
            <RemovalButton name={label} hasSecret={configured} onRemove={remove}>
              The assistant can no longer search {label} for images.
            </RemovalButton>
          </>
        ) : (
          <Button aria-label={`Install ${label}`} onClick={onRequestKey}>
            Install
          </Button>
        )
      }
    />
  )
}

/**
 * The explicit {' '} on both sides of the link are needed: JSX drops white space at a line break,
 * and the name would otherwise stick to the words around it.
 */
const AboutPexels = () => (
  <>
    Let the assistant search{' '}
    <a href="https://www.pexels.com/api/" target="_blank" rel="noreferrer">
      Pexels
    </a>{' '}
    for stock photos and offer them as one-click attachments. Free with an API key, shared
    Deployment-wide.
  </>
)

/**
 * The missing key is tested before the switch, so a provider with enabled true and configured
 * false reads "Key required" and not "Ready".
 */
function ProviderStatus({ configured, enabled }: ToolProvider) {
  if (!configured)
    return (
      <AppStatus
        tone="caution"
        detail="Add the shared API key before the assistant can search for images."
      >
        Key required
      </AppStatus>
    )
  return enabled ? (
    <AppStatus
      tone="good"
      detail="The assistant can search for images and offer them as attachments."
    >
      Ready
    </AppStatus>
  ) : (
    <AppStatus detail="Installed and configured, but disabled Deployment-wide.">Disabled</AppStatus>
  )
}
