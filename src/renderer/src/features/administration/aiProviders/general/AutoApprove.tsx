/*
 * Lets an administrator choose the model for Auto approve and switch the gate that goes with some
 * providers. The saved selection comes from the `review` resource, while `useModelDraft` holds
 * what is chosen but perhaps not yet saved. Both the chooser and the gate save through the same
 * `change`, and both send provider, model and gate together. The gate is therefore locked while
 * the draft differs from what is saved.
 */
import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { modelKey, type ModelOption } from '../modelOptions'
import { errorSentence } from '../errorSentence'
import type { GeneralProps } from './generalProps'
import { ModelChooser } from './ModelChooser'
import { useModelDraft } from './useModelDraft'
import { useSelectionSaving } from './useSelectionSaving'

const VESK = 'Use Trimline Vesk via OpenRouter'

/** The model that decides which steps of agents need no person. */
export function AutoApprove({ settings, options }: GeneralProps) {
  const { client, review } = settings
  const { data: providers } = useStore(settings.providers.store)
  const { data: saved, error, refreshing } = useStore(review.store)
  const draft = useModelDraft(options, saved)
  const { change, isSaving } = useSelectionSaving(settings, 'Auto approve', review)
  const { shown, isChanged } = draft
  // A saved selection counts only while it is among the options on offer; one whose provider or
  // model has dropped out leads to the warning.
  const isUsable = saved !== null && options.some(({ value }) => value === modelKey(saved))
  // Until settings have been read both are false, which keeps the gate's row hidden.
  const { vesk_supported = false, vesk_enabled = false } = saved ?? {}
  const hasGate = ({ provider }: ModelOption) => provider.supports_vesk_gate === true
  // Follows the model shown in the chooser, not the saved one, so the toggle shows as off as soon
  // as a model without the gate is chosen.
  const isGateOffered = shown !== undefined && hasGate(shown)
  const note = gateNote(shown, isGateOffered, isChanged)
  // A missing or failed selection outweighs the note. The result is null only when the saved
  // selection is usable, was read without error, and the model shown is unchanged and offers the
  // gate.
  const whyLocked = isUsable && !error ? note : 'Save an active model for Auto approve first.'

  // Choosing another model never switches the gate on. If it was on, it stays on for a model that
  // has it and is sent as false for one that does not; where the deployment does not support it,
  // undefined is sent.
  const save = (chosen: ModelOption) =>
    change(
      () =>
        client.setAiAutoReviewSettings(
          chosen.provider.id,
          chosen.model,
          vesk_supported ? vesk_enabled && hasGate(chosen) : undefined,
        ),
      ({ model }) => `Auto approve set to ${model ?? chosen.model}.`,
    )
  // Sends the saved provider and model again, not the draft, so that switching the gate cannot
  // save a choice nobody has confirmed.
  const switchGate = (isOn: boolean) =>
    change(() =>
      client.setAiAutoReviewSettings(saved?.provider_config_id ?? null, saved?.model ?? null, isOn),
    )

  return (
    <SettingsGroup
      title="Auto approve"
      caption="Select and save the provider and model Auto approve uses. This selection is independent of the Default model."
    >
      {error && (
        <ReadFailure
          text={`Auto approve settings are unavailable: ${errorSentence(error)} Provider administration remains available.`}
          isRetrying={refreshing}
          onRetry={() => void review.refresh()}
        />
      )}
      {saved && !error && !isUsable && (
        <SettingsWarning text="Auto approve is unavailable or unconfigured. Select and save an active chat provider and model." />
      )}
      {vesk_supported && providers?.some(({ supports_vesk_gate }) => supports_vesk_gate) && (
        <SettingRow
          label={VESK}
          help={
            <>
              Vesk approves clear low-risk cases. Risky, uncertain, oversized, or unavailable
              decisions use the Auto approve model below.
              <span className="ai-models-note">{note}</span>
            </>
          }
        >
          <SavedToggle
            label={VESK}
            checked={isGateOffered && vesk_enabled}
            disabled={whyLocked}
            onSave={switchGate}
          />
        </SettingRow>
      )}
      <ModelChooser
        label="Auto approve model"
        saveLabel="Save Auto approve"
        help={
          isUsable &&
          !error &&
          'Auto approve uses the saved selection. The provider must remain active with usable credentials and an available chat model.'
        }
        options={options}
        draft={draft}
        isLocked={!saved || error !== null}
        isSaving={isSaving}
        onSave={(chosen) => void save(chosen)}
      />
    </SettingsGroup>
  )
}

/** Why the gate cannot be switched now. */
function gateNote(shown: ModelOption | undefined, isOffered: boolean, isChanged: boolean) {
  // The order matters: a model has to be shown before its provider can be judged, and an unsaved
  // change is mentioned only if the gate is offered at all. A changed model without the gate gets
  // the second note, not the third.
  if (!shown) return 'Select and save a trusted OpenRouter provider to use Vesk.'
  if (!isOffered) return 'Vesk is available when Auto approve uses the trusted OpenRouter preset.'
  return isChanged ? 'Save the Auto approve provider and model before changing Vesk.' : null
}
