/*
 * Chooses, saves and clears the fallback model for image work. useImageDraft combines the eligible
 * providers, the saved selection and the unsaved choice into one provider and model, and the form
 * shows that result. Choosing only changes the draft; save and clear write through
 * useSelectionSaving, which replaces the stored selection. The draft then no longer matches what
 * is saved and is ignored.
 */
import { useId, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { Select } from '@renderer/kit/controls/Select'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type {
  AiModelSelection,
  AiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { canChat, modelKey } from '../modelOptions'
import { errorSentence } from '../errorSentence'
import type { GeneralProps } from './generalProps'
import { NO_MODEL, useSelectionSaving } from './useSelectionSaving'

/** The model that looks at pictures for those that cannot. */
export function ImageModel({ settings }: Pick<GeneralProps, 'settings'>) {
  const id = useId()
  const { client, image } = settings
  const { data: providers } = useStore(settings.providers.store)
  const { data: saved, error, refreshing } = useStore(image.store)
  const { change, isSaving } = useSelectionSaving(settings, 'Image model', image)
  // A provider without models could never complete the form, so it is left out. An empty result
  // brings up the help text and disables the provider field.
  const eligible = (providers ?? []).filter(({ models }) => models.length > 0).filter(canChat)
  const { provider, model, isChanged, choose } = useImageDraft(eligible, saved)
  // An error locks the form even when an earlier value is still in the store, because that value
  // may be out of date.
  const isLocked = !saved || error !== null
  // The lock is tested first: useImageDraft suggests a model from the first eligible provider even
  // while nothing is known about the saved one, so a model alone does not mean that saving makes
  // sense.
  const problem = isLocked
    ? 'The saved model is not known yet.'
    : model
      ? null
      : 'Choose a model first.'

  // The notice names the model that the write returned and falls back to the one chosen here if
  // that is null.
  const save = () =>
    change(
      () => client.setAiImageModelSettings(provider?.id ?? null, model),
      (chosen) => `Image model set to ${chosen.model ?? model}.`,
    )
  // Goes through change like a save, so the store and the notice are updated in the same way.
  const clear = () =>
    change(
      async () => {
        await client.clearAiImageModelSettings()
        // Clearing has no selection to hand on, so the empty one is returned for change to put
        // into the store.
        return NO_MODEL
      },
      () =>
        'Image Model cleared. Image attachments and image tools are now unavailable until another Image Model is configured.',
    )

  // Both halves must be set. Eligibility plays no part, so a selection that can no longer be used
  // can still be cleared.
  const hasModel = Boolean(saved?.provider_config_id && saved.model)
  // Searches all providers and not just the eligible ones, so an unusable provider is still shown
  // by name. The placeholder name is for an id that is not in the list.
  const savedProvider = providers?.find((each) => each.id === saved?.provider_config_id)
  return (
    <SettingsGroup
      title="Image model"
      caption="Select the fallback provider and model used by image inspection when the active chat model cannot safely use native vision. The unified image tools cover Loomwell images, analysis workspace images, and rendered document regions. When unset, trusted vision-capable chat models can still inspect supported images directly; other image work remains unavailable."
    >
      {error && (
        <ReadFailure
          text={`Image model settings are unavailable: ${errorSentence(error)} Native vision may still work for trusted vision-capable chat models, but fallback image inspection is unavailable.`}
          isRetrying={refreshing}
          onRetry={() => void image.refresh()}
        />
      )}
      {saved && !error && (
        <p className="ai-models-status" role="status">
          {hasModel
            ? `Image work falls back to ${savedProvider?.name ?? '<unknown provider>'} · ${saved.model} when the chat model does not have image capability.`
            : 'No Image Model is configured. Trusted vision-capable chat models can still inspect supported images directly; fallback image inspection is unavailable.'}
        </p>
      )}
      <SettingRow
        label="Image model provider"
        htmlFor={`${id}-provider`}
        help={
          providers &&
          eligible.length === 0 &&
          !error &&
          'No active, configured chat provider with catalogued models is available for an Image Model.'
        }
        hasField
      >
        <Select
          id={`${id}-provider`}
          value={isLocked ? '' : (provider?.id ?? '')}
          options={[
            { value: '', label: 'Choose an active chat provider with models' },
            ...eligible.map((each) => ({ value: each.id, label: each.name })),
          ]}
          disabled={isLocked ? problem : eligible.length === 0 && 'Add a provider first.'}
          waiting={isSaving}
          onChange={(providerId) => choose({ providerId, model: '' })}
        />
      </SettingRow>
      {provider && !isLocked && (
        <SettingRow label="Image model" htmlFor={`${id}-model`} hasField>
          <Select
            id={`${id}-model`}
            value={model ?? ''}
            options={[
              { value: '', label: 'Choose a model', hidden: true },
              ...provider.models.map(({ model_id }) => ({ value: model_id, label: model_id })),
            ]}
            waiting={isSaving}
            onChange={(chosen) => choose({ providerId: provider.id, model: chosen })}
          />
        </SettingRow>
      )}
      <footer className="settings-actions">
        <SaveButton
          isSaving={isSaving}
          isChanged={isChanged || !model}
          problem={problem}
          onClick={() => void save()}
        >
          Save Image model
        </SaveButton>
      </footer>
      {hasModel && !error && (
        <SettingRow
          label="Remove the configured Image Model"
          help="Removes the persisted fallback selection. Trusted vision-capable chat models can still inspect supported images directly."
        >
          <Button waiting={isSaving} onClick={() => void clear()}>
            Clear Image model
          </Button>
        </SettingRow>
      )}
    </SettingsGroup>
  )
}

/**
 * A choice in the form. Picking another provider resets model to an empty string, since the model
 * chosen before belonged to the previous provider.
 */
interface ImageDraft {
  providerId: string
  /** Empty while only the provider was chosen. */
  model: string
}

/** Something is chosen from the start, so that one press is enough to save it. */
function useImageDraft(eligible: readonly AiProvider[], saved: AiModelSelection | null) {
  // Identifies the selection that a draft was made against; it is empty until the saved one has
  // been read.
  const savedKey = saved ? modelKey(saved) : ''
  const [draft, setDraft] = useState<ImageDraft & { insteadOf: string }>()
  // The draft counts only while the same selection is saved. With A saved, choosing B stores
  // insteadOf A; once B is saved the key differs, both values fall back to empty strings, and the
  // saved pair takes over.
  const { providerId = '', model: chosen = '' } = draft?.insteadOf === savedKey ? draft : {}

  // A missing provider has no models, so callers may pass undefined.
  const has = (provider: AiProvider | undefined, model: string | null | undefined) =>
    provider?.models.some(({ model_id }) => model_id === model) ?? false
  const providerOf = (id: string | null | undefined) => eligible.find((each) => each.id === id)
  const savedProvider = providerOf(saved?.provider_config_id)
  // Needs the provider to be eligible and the model to be in its catalogue still.
  const isSavedUsable = has(savedProvider, saved?.model)
  // The chosen provider comes first, then the saved one if its model is still usable, then the
  // first eligible one. With no eligible provider the result is undefined and the model field is
  // not shown.
  const provider =
    providerOf(providerId) ?? (isSavedUsable ? savedProvider : undefined) ?? eligible[0]
  // The saved model is suggested only for its own provider; another provider suggests its default.
  const suggested =
    isSavedUsable && provider === savedProvider ? saved?.model : provider?.default_model
  // With p1/m1 saved, switching to p2 leaves chosen empty, so the default of p2, say m5, is
  // suggested. If m5 is in the catalogue of p2 it becomes the model; otherwise the model is null
  // and the form asks for one.
  const model = chosen || (has(provider, suggested) ? (suggested ?? null) : null)
  // An untouched suggestion is compared as well. With nothing saved, the first suggestion already
  // differs and counts as a change.
  const isSaved = provider?.id === saved?.provider_config_id && model === saved?.model
  return {
    provider,
    model,
    isChanged: Boolean(provider && model) && !isSaved,
    // Records the current saved key with the choice, which is what lets a later save retire it.
    choose: (next: ImageDraft) => setDraft({ ...next, insteadOf: savedKey }),
  }
}
