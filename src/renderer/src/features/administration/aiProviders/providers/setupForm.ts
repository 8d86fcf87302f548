/*
 * Fills a form from a preset, edits its models, and turns it into the body that adds an AI
 * provider. The model list and its default travel together through withModel and withoutModel, so
 * that the default follows each change. newProviderOf answers with a string instead of a body
 * while something is missing. No function here changes what it is given.
 */
import { exactly, flag, listOf, oneOf, text, type Checked } from '@shared/json/checks'
import type {
  AiProviderPreset,
  NewAiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import {
  AUTH_METHODS,
  authMethodOf,
  credentialBody,
  credentialKindOf,
  EMPTY_CREDENTIAL,
  isCredentialDraft,
} from './credential'

export const isSetupForm = exactly({
  name: text,
  baseUrl: text,
  models: listOf(text),
  /** Empty while there is none. */
  defaultModel: text,
  isActive: flag,
  method: oneOf(AUTH_METHODS.map(({ value }) => value)),
  workspaceId: text,
  credential: isCredentialDraft,
})
export type SetupForm = Checked<typeof isSetupForm>

export function setupOf(preset: AiProviderPreset): SetupForm {
  const { default_model, base_url, name } = preset
  // A preset without models still offers its default: default_model 'a' alone gives ['a']. With
  // models ['a', 'b'] and no default, 'a' becomes the default below; with neither, the form starts
  // with [] and ''.
  const models = preset.models?.length ? preset.models : default_model ? [default_model] : []
  return {
    name,
    baseUrl: base_url ?? '',
    models,
    defaultModel: default_model ?? models[0] ?? '',
    isActive: true,
    method: authMethodOf(preset.auth_method),
    workspaceId: '',
    credential: EMPTY_CREDENTIAL,
  }
}

/** Others know where they are. */
export const hasBaseUrl = ({ adapter_type, key }: AiProviderPreset): boolean =>
  adapter_type === 'api_key' && key !== 'anthropic'

type ModelList = Pick<SetupForm, 'models' | 'defaultModel'>

/**
 * The first model added becomes the default; later ones leave it as it is.
 */
export const withModel = ({ models, defaultModel }: ModelList, id: string): ModelList => ({
  models: [...models, id],
  defaultModel: defaultModel || id,
})

export function withoutModel({ models, defaultModel }: ModelList, id: string): ModelList {
  const left = models.filter((model) => model !== id)
  // Removing the default moves it to the first model left: ['a', 'b'] without 'a' gives 'b', an
  // emptied list gives ''.
  return { models: left, defaultModel: defaultModel === id ? (left[0] ?? '') : defaultModel }
}

/** As it is sent; else what is missing. */
export function newProviderOf(preset: AiProviderPreset, form: SetupForm): NewAiProvider | string {
  const { adapter_type, auth_method = null, base_url } = preset
  const { models, defaultModel, isActive, method } = form
  const name = form.name.trim()
  const baseUrl = form.baseUrl.trim()
  const workspaceId = form.workspaceId.trim()
  const credential = credentialBody(credentialKindOf(adapter_type, method), form.credential)
  // The first gap found is the answer, in the order name, credential, model.
  if (!name) return 'A provider needs a name.'
  if (!credential) return 'Fill in the credential first.'
  if (!defaultModel || models.length === 0) return 'Add a model first.'
  // base_url is left out when it equals the preset's, and an emptied one is sent as null.
  return {
    name,
    preset_key: preset.key,
    models,
    default_model: defaultModel,
    is_active: isActive,
    auth_method: adapter_type === 'bedrock' ? method : auth_method,
    ...(hasBaseUrl(preset) && baseUrl !== (base_url ?? '') && { base_url: baseUrl || null }),
    credential,
    ...(preset.supports_anthropic_workspace &&
      workspaceId && { anthropic_workspace_id: workspaceId }),
  }
}
