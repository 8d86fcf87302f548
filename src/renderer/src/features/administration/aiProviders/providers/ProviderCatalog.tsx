/*
 * Lists the provider presets that can be configured and reports the chosen one to the parent.
 * Showing the catalog starts the presets store, whose data, loading state and error drive both the
 * cards and the rest of the list below them. Nothing is created here: onChoose passes the whole
 * preset on.
 */
import { counted } from '@shared/text/counted'
import { useStore } from 'zustand'
import { appLogoFor } from '@renderer/kit/assets/appLogos/appLogos'
import { Button } from '@renderer/kit/controls/Button'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { AppRow } from '@renderer/kit/settings/AppRow'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { AiProviderPreset } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { AiSettings } from '../aiSettingsOf'
import { openerId } from './openerId'

interface ProviderCatalogProps {
  settings: AiSettings
  onBack(): void
  onChoose(preset: AiProviderPreset): void
}

/** The kinds of providers that the deployment knows how to set up. */
export function ProviderCatalog({ settings, onBack, onChoose }: ProviderCatalogProps) {
  const { refresh, store } = useStarted(settings.presets)
  // The data is null until there is an answer, which is not the same as an empty list: isAnswered
  // needs the difference, so that a list still loading is not taken for one without presets.
  const { data: presets, loading, error } = useStore(store)
  // A preset's logo name is used only if the app has a logo for it; otherwise the preset's key is
  // tried.
  return (
    <SettingsGroup
      isFirst
      back={<BackButton onClick={onBack}>Your providers</BackButton>}
      title="Add provider"
      caption="Choose a Hollin-managed preset to configure."
    >
      <ul className="managed-app-cards" aria-label="Provider presets">
        {presets?.map((preset) => (
          <AppRow
            key={preset.key}
            label={preset.name}
            logoKey={appLogoFor(preset.logo) ? preset.logo : preset.key}
            status={
              <span className="settings-tag">{preset.advanced ? 'Advanced' : 'Preset models'}</span>
            }
            description={describe(preset)}
            actions={
              <Button
                id={openerId(preset.key)}
                aria-label={`Add ${preset.name}`}
                onClick={() => onChoose(preset)}
              >
                Configure
              </Button>
            }
          />
        ))}
      </ul>
      <ListRest
        isLoading={loading}
        isAnswered={presets !== null}
        hasItems={presets !== null && presets.length > 0}
        error={error && formatLoomwellError(error)}
        texts={{
          loading: 'Loading provider choices…',
          empty: 'No provider presets are available.',
        }}
        onRetry={() => void refresh()}
      />
    </SettingsGroup>
  )
}

function describe({ advanced, recommended_models, models }: AiProviderPreset): string {
  if (advanced) return 'Advanced provider configuration.'
  // The fallback is for a missing list, not an empty one: recommended_models [] counts 0 even if
  // models has three entries, while null or undefined goes on to models and counts 3.
  const { length } = recommended_models ?? models ?? []
  return `${counted(length, 'recommended model')}.`
}
