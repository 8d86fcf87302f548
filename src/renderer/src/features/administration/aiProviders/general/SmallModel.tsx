/*
 * Sets or clears the model used for titles. The saved selection feeds a draft for ModelChooser,
 * and the same selection is matched against the options to say which model titles use at the
 * moment. Both writes go through useSelectionSaving, so the store, the draft and the status text
 * follow from one result.
 */
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { modelKey, type ModelOption } from '../modelOptions'
import { errorSentence } from '../errorSentence'
import type { GeneralProps } from './generalProps'
import { ModelChooser } from './ModelChooser'
import { useModelDraft } from './useModelDraft'
import { NO_MODEL, useSelectionSaving } from './useSelectionSaving'

/** The model that names conversations. */
export function SmallModel({ settings, options }: GeneralProps) {
  const { small, smallModelApi } = settings
  const { data: saved, error, refreshing } = useStore(small.store)
  const draft = useModelDraft(options, saved)
  const { change, isSaving } = useSelectionSaving(settings, 'Small Model', small)

  // The draft needs no reset here: once the new selection is in the store, useModelDraft sees
  // another saved key and lets go of the old choice.
  const save = ({ provider, model }: ModelOption) =>
    change(
      () => smallModelApi.setSettings(provider.id, model),
      () => `Small Model set to ${model}.`,
    )
  const clear = () =>
    change(
      async () => {
        await smallModelApi.clearSettings()
        // An empty selection takes the place of the cleared one in the store, which also removes
        // the clear button.
        return NO_MODEL
      },
      () => 'Small Model cleared. Titles use the default chat model.',
    )

  // Finds nothing both when no model is set and when the saved one is no longer offered, so the
  // two share one status. The clear button looks at the saved provider id instead and remains for
  // a model that cannot be used.
  const used = saved && options.find(({ value }) => value === modelKey(saved))
  const status = used
    ? `Titles use ${used.label} · ${used.model}.`
    : 'No usable Small Model is configured. Titles use the default chat model.'
  return (
    <SettingsGroup
      title="Small Model"
      caption="Used for title generation. When unset or unusable, titles use the default chat model."
    >
      {error && (
        <ReadFailure
          text={`Small Model settings are unavailable: ${errorSentence(error)} Other AI settings remain available.`}
          isRetrying={refreshing}
          onRetry={() => void small.refresh()}
        />
      )}
      <ModelChooser
        label="Small Model"
        saveLabel="Save Small Model"
        help={!error && (saved ? status : 'Loading Small Model settings…')}
        options={options}
        draft={draft}
        isLocked={!saved || error !== null}
        isSaving={isSaving}
        onSave={(chosen) => void save(chosen)}
      >
        {saved?.provider_config_id && !error && (
          <Button variant="ghost" waiting={isSaving} onClick={() => void clear()}>
            Clear Small Model
          </Button>
        )}
      </ModelChooser>
    </SettingsGroup>
  )
}
