/*
 * Shows the configured providers as cards with their status, default model and credential state,
 * and lets the parent open one or add another. The list is read from the shared store, so a
 * provider shown or hidden there changes here as well. The helpers below turn a provider into the
 * texts of its card.
 */
import { counted } from '@shared/text/counted'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { StatusPill, type StatusPillProps } from '@renderer/kit/controls/StatusPill'
import { AppRow } from '@renderer/kit/settings/AppRow'
import { LoadingRows } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { AiProvider } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import type { AiSettings } from '../aiSettingsOf'
import { openerId } from './openerId'
import { isRestricted } from './restricted'

interface ProviderListProps {
  settings: AiSettings
  onAdd(): void
  onManage(id: string): void
}

export function ProviderList({ settings, onAdd, onManage }: ProviderListProps) {
  // Before the first answer there is no list, so its length is not 0 and the note about having no
  // providers does not appear too early.
  const { data: providers, loading } = useStore(settings.providers.store)
  return (
    <SettingsGroup
      isFirst
      title="Your providers"
      caption="Providers currently configured for this Deployment."
      actions={<Button onClick={onAdd}>Add provider</Button>}
    >
      {providers?.length === 0 && (
        <div className="settings-empty">
          <p>No AI providers are configured yet.</p>
          <Button variant="primary" onClick={onAdd}>
            Add provider
          </Button>
        </div>
      )}
      <ul className="managed-app-cards" aria-label="Your providers">
        {providers?.map((provider) => (
          <AppRow
            key={provider.id}
            label={provider.name}
            logoKey={provider.preset_key}
            status={<StatusPill {...statusOf(provider)} />}
            description={describe(provider)}
            actions={
              <Button
                id={openerId(provider.id)}
                aria-label={`Manage ${provider.name}`}
                onClick={() => onManage(provider.id)}
              >
                Manage
              </Button>
            }
          >
            <small>{readinessOf(provider)}</small>
          </AppRow>
        ))}
      </ul>
      {loading && <LoadingRows text="Loading AI providers…" />}
    </SettingsGroup>
  )
}

/**
 * The restriction is asked first, so a restricted provider says so even when is_active is true. A
 * missing is_active counts as inactive.
 */
const statusOf = (provider: AiProvider): StatusPillProps =>
  isRestricted(provider)
    ? { children: 'Restricted' }
    : provider.is_active
      ? { tone: 'good', children: 'Active' }
      : { tone: 'off', children: 'Inactive' }

/**
 * Missing parts are dropped before joining, so no separator is left over: preset key 'north' and
 * default model 'large' give 'north · Default model large', and without a default model just
 * 'north'.
 */
const describe = ({ preset_key, adapter_type, default_model }: AiProvider) =>
  [preset_key ?? adapter_type, default_model && `Default model ${default_model}`]
    .filter(Boolean)
    .join(' · ')

function readinessOf(provider: AiProvider): string {
  const { configured, models } = provider
  // A restricted provider is unavailable whatever credential it has, so that is asked before
  // configured.
  const readiness = isRestricted(provider)
    ? 'Unavailable for runtime use'
    : configured
      ? 'Credential stored'
      : 'Credential required'
  return `${readiness} · ${counted(models.length, 'model')}`
}
