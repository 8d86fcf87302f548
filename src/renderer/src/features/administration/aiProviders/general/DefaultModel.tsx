/*
 * Shows the saved chat default and lets an administrator replace it. The saved selection and the
 * provider list come from two stores; useModelDraft turns the selection into an editable draft,
 * ModelChooser displays it, and save writes the chosen pair through useSelectionSaving. The same
 * chooser element goes into one of two frames: a plain section when the saved provider cannot be
 * found, or a titled group that names the model.
 */
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { LoadingRows } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { modelKey, type ModelOption } from '../modelOptions'
import type { GeneralProps } from './generalProps'
import { ModelChooser } from './ModelChooser'
import { useModelDraft } from './useModelDraft'
import { useSelectionSaving } from './useSelectionSaving'

/** The model that answers in chats, unless somebody picks another. */
export function DefaultModel({ settings, options }: GeneralProps) {
  const { openAdministration } = useSettingsNavigation()
  const { data: providers } = useStore(settings.providers.store)
  const { data: saved, error } = useStore(settings.chat.store)
  const draft = useModelDraft(options, saved)
  const { change, isSaving } = useSelectionSaving(settings, 'Default model', settings.chat)

  const save = ({ provider, model }: ModelOption) =>
    change(
      () => settings.client.setAiDefaultModelSettings(provider.id, model),
      (chosen) => `Default model set to ${chosen.model ?? model}.`,
    )
  const chooser = (
    <ModelChooser
      label="Default model"
      saveLabel="Save default model"
      options={options}
      draft={draft}
      isSaving={isSaving}
      onSave={(chosen) => void save(chosen)}
    />
  )

  // A failed first read gets past this check, so the chooser still appears; GeneralPanel shows the
  // error itself.
  if (!saved && !error) return <LoadingRows text="Loading chat model…" />
  // An unset selection has a null provider id and matches nothing, just like one whose provider is
  // gone. Both take the branch below.
  const provider = providers?.find(({ id }) => id === saved?.provider_config_id)
  if (!saved || !provider) {
    return (
      <section className="settings-group" aria-label="Default model">
        {saved && (
          <SettingsWarning text="No chat model is configured. Choose a model below before starting a chat.">
            {options.length === 0 && (
              <Button size="sm" onClick={() => openAdministration('ai-providers-list')}>
                Add provider
              </Button>
            )}
          </SettingsWarning>
        )}
        {chooser}
      </section>
    )
  }
  // A provider can still be listed while its model is not among the options. The name is then
  // shown under the "unavailable" title.
  const isUsable = options.some(({ value }) => value === modelKey(saved))
  const name = `${provider.name} · ${saved.model}`
  return (
    <SettingsGroup
      title={isUsable ? 'Currently serving chat' : 'Chat default unavailable'}
      caption={
        isUsable ? name : `${name} · provider is inactive, unconfigured, or not chat-capable`
      }
    >
      {chooser}
    </SettingsGroup>
  )
}
