/*
 * Shows one search provider with its status, its facts and the actions that fit its state: an
 * install button before installation, and afterwards a toggle, a key button and removal. Changes
 * go through `useToolProvider`, which works on the list resource shared by the rows. Whether the
 * key form is open is not kept here: the row asks its parent through `onAskForKey` and gets the
 * answer back as `asksForKey`. A saved key is shown at once by marking the provider as configured.
 */
import { KeyRound } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import { RemovalButton } from '@renderer/kit/settings/RemovalButton'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import type { ToolProvider } from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Resource } from '@renderer/services/reading/useResource'
import { useToolProvider } from '../useToolProvider'
import { SearchKeyForm } from './SearchKeyForm'
import './SearchProviderRow.css'

interface SearchProviderRowProps {
  providers: Resource<ToolProvider[]>
  provider: ToolProvider
  /**
   * Owned by the parent, so that opening the form in one row can close it in another.
   */
  asksForKey: boolean
  onAskForKey(isAsking: boolean): void
  tell(notice: Notice | null): void
}

export function SearchProviderRow(props: SearchProviderRowProps) {
  const { providers, provider, asksForKey, onAskForKey, tell } = props
  const { app_key, label, installed, configured, enabled, transport, url } = provider
  // `isSaving` is taken out for the buttons; `service` keeps the operations `install`, `remove`,
  // `toggle` and `show`.
  const { isSaving, ...service } = useToolProvider(providers, provider, { tell })

  async function remove() {
    // The form closes only after a successful removal, and only if it is this row's own. The
    // parent answers `false` by clearing its single open key, so without the `asksForKey` check
    // removing one provider would close the form of another.
    if ((await service.remove()) && asksForKey) onAskForKey(false)
  }

  return (
    <AppRow
      label={label}
      logoKey={app_key}
      status={
        <>
          {app_key === 'exa' && (
            <AppStatus tone="good" detail="Zero-data-retention search — recommended.">
              Recommended
            </AppStatus>
          )}
          <ProviderStatus {...provider} />
        </>
      }
      actions={
        installed ? (
          <>
            <SavedToggle
              checked={enabled}
              label={[`Enable ${label}`, `Disable ${label}`]}
              onSave={service.toggle}
            />
            <IconButton
              variant="borderless"
              aria-label={`Set API key for ${label}`}
              title="Set API key"
              onClick={() => {
                // Clears the notice of an earlier action, so that it isn't read as the result of
                // the key about to be typed.
                tell(null)
                onAskForKey(true)
              }}
            >
              <KeyRound />
            </IconButton>
            <RemovalButton
              name={label}
              hasSecret={configured}
              isSaving={isSaving}
              onRemove={remove}
            >
              Nobody on this Deployment can search the web with {label} any more.
            </RemovalButton>
          </>
        ) : (
          <Button loading={isSaving} onClick={() => void service.install()}>
            Install
          </Button>
        )
      }
      below={
        asksForKey && (
          <SearchKeyForm
            provider={provider}
            tell={tell}
            onSaved={() => service.show({ configured: true })}
            onClose={() => onAskForKey(false)}
          />
        )
      }
    >
      <dl className="search-provider-facts">
        <div>
          <dt className="visually-hidden">Transport</dt>
          <dd>{transport === 'sse' ? 'SSE' : 'Streamable HTTP'}</dd>
        </div>
        <div>
          <dt className="visually-hidden">Endpoint</dt>
          <dd>{url}</dd>
        </div>
        <div>
          <dt>API key:</dt>
          <dd>{configured ? 'Stored' : 'Not set'}</dd>
        </div>
      </dl>
    </AppRow>
  )
}

/**
 * Reports the first step that is still open, so the order of the checks matters: installed, then
 * configured, then enabled. A provider that is installed and enabled but has no key reads "Key
 * required", not "Ready".
 */
function ProviderStatus({ installed, configured, enabled }: ToolProvider) {
  if (!installed)
    return (
      <AppStatus detail="Install this provider to make it available as a Search App.">
        Not installed
      </AppStatus>
    )
  if (!configured)
    return (
      <AppStatus
        tone="caution"
        detail="Add the shared API key before users can turn this search provider on."
      >
        Key required
      </AppStatus>
    )
  // From here on the provider is installed and has its key, so `enabled` alone decides.
  return enabled ? (
    <AppStatus tone="good" detail="Configured and enabled — users can toggle it on for web search.">
      Ready
    </AppStatus>
  ) : (
    <AppStatus detail="Installed and configured, but disabled Deployment-wide.">Disabled</AppStatus>
  )
}
