/*
 * Shows one provider with its settings and saves each of them separately. The page picks the rows
 * that suit the provider's kind; its own rows send their change through useProviderUpdate, which
 * puts the answered provider into the shared settings, from where the rows get their new values.
 * The endpoint and workspace rows keep typed text until it is saved, while toggles save at once.
 * Credential, models and deletion are left to their own components.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import type {
  AiProvider,
  AiProviderChange,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { CredentialRow } from './CredentialRow'
import { DeleteProvider } from './DeleteProvider'
import type { ManagementProps } from './managementProps'
import { ProviderModels } from './ProviderModels'
import { isRestricted } from './restricted'
import { useModelUses } from './useModelUses'
import { WorkspaceRow } from './WorkspaceRow'

interface ProviderManagementProps extends ManagementProps {
  onBack(): void
  onDeleted(): void
}

/** One provider, with everything that can be changed of it. Each setting is saved by itself. */
export function ProviderManagement({ onBack, onDeleted, ...props }: ProviderManagementProps) {
  const { provider } = props
  // Both must match: an Anthropic preset with another adapter type gets the ordinary endpoint
  // field.
  const isAnthropic = provider.preset_key === 'anthropic' && provider.adapter_type === 'api_key'
  // A workspace ID of null still shows the field, empty and ready to fill; undefined hides it. A
  // custom base URL hides it too, so the field can appear once the default endpoint is restored.
  const hasWorkspace =
    isAnthropic && !provider.base_url && provider.anthropic_workspace_id !== undefined
  return (
    <SettingsGroup
      isFirst
      back={<BackButton onClick={onBack}>Your providers</BackButton>}
      title={provider.name}
      caption="Manage this provider’s endpoint, credential, models, and provider-wide settings."
    >
      {isRestricted(provider) && (
        <SettingsWarning text="Azure providers remain inactive and cannot be used or made default. Endpoint, credential, and model maintenance remain available." />
      )}
      <ActiveRow {...props} />
      {provider.supports_priority_service_tier && <PriorityTier {...props} />}
      <CredentialRow {...props} />
      {isAnthropic ? <AnthropicEndpoint {...props} /> : <Endpoint {...props} />}
      {hasWorkspace && <Workspace {...props} />}
      <ProviderModels {...props} />
      <footer className="settings-actions">
        <DeleteProvider {...props} onDeleted={onDeleted} />
        <span className="settings-row-note">{kindOf(provider)}</span>
      </footer>
    </SettingsGroup>
  )
}

/**
 * Leaves out what the provider does not say, so the note has no stray separator and may be empty.
 */
const kindOf = ({ adapter_type, trust_tier }: AiProvider) =>
  [adapter_type && `Adapter: ${adapter_type}`, trust_tier && `Trust tier: ${trust_tier}`]
    .filter(Boolean)
    .join(' · ')

/** Sends one setting, so that nothing of a colleague is undone. */
function useProviderUpdate({ settings, provider }: ManagementProps) {
  const { save, isSaving } = useListSaving(provider.name, settings.providers, settings.notices)
  // Takes only the members that change, for example { is_active: false }. It returns the result of
  // save, which the text fields use to decide whether to drop what was typed.
  const update = (change: AiProviderChange) =>
    save(
      async () =>
        settings.showProvider(await settings.client.updateAiProvider(provider.id, change)),
      { done: `Provider "${provider.name}" updated.` },
    )
  return { update, isSaving }
}

function ActiveRow(props: ManagementProps) {
  const { provider, settings } = props
  const { update } = useProviderUpdate(props)
  const usesOf = useModelUses(settings, provider.id)
  // A set, because several models of the provider may have the same use, which is to be named
  // once.
  const uses = new Set(provider.models.flatMap(({ model_id }) => usesOf(model_id)))
  const restricted = isRestricted(provider)
  // The restriction wins over the stored flag: a restricted provider with is_active true still
  // shows its toggle off, and the toggle is disabled.
  const isActive = !restricted && provider.is_active === true
  const status = restricted ? 'Inactive (restricted)' : isActive ? 'Active' : 'Inactive'
  return (
    <SettingRow
      label="Provider active"
      help={`Status: ${status}${uses.size > 0 ? ` · Used by ${[...uses].join(', ')}` : ''}`}
    >
      <SavedToggle
        label="Provider active"
        checked={isActive}
        disabled={restricted && 'Providers of this kind are never used.'}
        onSave={(is_active) => update({ is_active })}
      />
    </SettingRow>
  )
}

/**
 * There is no field to type an address here. The row says which endpoint is in use, and offers a
 * way back to the default only when a custom one is stored.
 */
function AnthropicEndpoint(props: ManagementProps) {
  const { update, isSaving } = useProviderUpdate(props)
  // Null, undefined and an empty string all count as the default endpoint.
  const isOwn = Boolean(props.provider.base_url)
  return (
    <SettingRow
      label="Endpoint and configuration"
      help={isOwn ? 'A custom endpoint is configured.' : 'Using Anthropic’s default API endpoint.'}
    >
      {isOwn && (
        <Button loading={isSaving} onClick={() => void update({ base_url: null })}>
          Use default endpoint
        </Button>
      )}
    </SettingRow>
  )
}

function Endpoint(props: ManagementProps) {
  const stored = props.provider.base_url ?? ''
  const { update, isSaving } = useProviderUpdate(props)
  /** What was not typed follows the stored address. */
  const [typed, setTyped] = useState<string>()
  // Undefined means untouched, while an empty string is a real edit: emptying a stored address
  // counts as a change and can be saved.
  const isChanged = typed !== undefined && typed !== stored
  async function save() {
    // A blank field is sent as null, which clears the address. The typed text is dropped only
    // after a successful save, when the field shows the stored value again; after a failure it
    // stays for another try.
    if (await update({ base_url: typed?.trim() || null })) setTyped(undefined)
  }
  return (
    <>
      <FieldRow
        label="Base URL"
        placeholder="No base URL"
        spellCheck={false}
        readOnly={isSaving}
        value={typed ?? stored}
        onChange={setTyped}
      />
      <SaveRow isChanged={isChanged} isSaving={isSaving} onSave={() => void save()}>
        Save endpoint
      </SaveRow>
    </>
  )
}

function Workspace(props: ManagementProps) {
  const stored = props.provider.anthropic_workspace_id ?? ''
  const { update, isSaving } = useProviderUpdate(props)
  // Undefined until somebody types, so that until then the field follows the stored ID.
  const [typed, setTyped] = useState<string>()
  // Compared as it would be sent: with 'abc' stored, typing 'abc ' is no change.
  const isChanged = typed !== undefined && typed.trim() !== stored
  async function save() {
    // Blank text becomes null and removes the ID. As with the endpoint, a failed save leaves the
    // typed text in the field.
    if (await update({ anthropic_workspace_id: typed?.trim() || null })) setTyped(undefined)
  }
  return (
    <>
      <WorkspaceRow value={typed ?? stored} isSaving={isSaving} onChange={setTyped} />
      <SaveRow isChanged={isChanged} isSaving={isSaving} onSave={() => void save()}>
        Save workspace ID
      </SaveRow>
    </>
  )
}

/**
 * The caller works out whether something has changed and does the saving; this part just draws the
 * button, whose label is plain text.
 */
interface SaveRowProps {
  isChanged: boolean
  isSaving: boolean
  onSave(): void
  children: string
}

const SaveRow = ({ isChanged, isSaving, onSave, children }: SaveRowProps) => (
  <footer className="settings-actions">
    <SaveButton isSaving={isSaving} isChanged={isChanged} onClick={onSave}>
      {children}
    </SaveButton>
  </footer>
)

/**
 * Shown only for a provider that supports the tier. The setting is a name and not a flag: on sends
 * 'priority', off sends null, and any stored value but 'priority' shows as off.
 */
function PriorityTier(props: ManagementProps) {
  const { update } = useProviderUpdate(props)
  return (
    <SettingRow
      label="Fireworks priority tier"
      help="Applies to every model and request using this provider. Priority processing has higher reliability during peak traffic and is billed at a premium."
    >
      <SavedToggle
        label="Fireworks priority tier"
        checked={props.provider.service_tier === 'priority'}
        onSave={(isOn) => update({ service_tier: isOn ? 'priority' : null })}
      />
    </SettingRow>
  )
}
