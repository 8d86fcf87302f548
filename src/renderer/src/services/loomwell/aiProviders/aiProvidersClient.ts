import { anything } from '@shared/json/checks'
import { admit, admitRows, withReadableRows } from '../invalidAnswer'
import { askOf, commandsOf, requestOf } from '../requestCommand'
import { isNotOffered, type LoomwellTransport } from '../transport'
import {
  isAiProvider,
  isAutoReviewSettings,
  isModelChoiceSettings,
  isModelSelection,
  isProviderModel,
  isProviderPreset,
  type AiModelSelection,
  type AiProviderChange,
  type AiProviderCredential,
  type ModelChoiceSettings,
  type NewAiProvider,
} from './aiProviderRecords'

export type AiProvidersClient = ReturnType<typeof createAiProvidersClient>

/** The services whose models a deployment uses, and which model does which work. */
export function createAiProvidersClient(transport: LoomwellTransport) {
  const ask = commandsOf(askOf(transport), 'loomwell_admin_ai_')
  const askProvider = commandsOf(askOf(transport), 'loomwell_admin_ai_provider_')

  const listAiProviders = async () =>
    admitRows(await askProvider('list'), anything)
      .map((provider) => withReadableRows(provider, { models: isProviderModel }))
      .filter(isAiProvider)

  return {
    listAiProviderPresets: async () =>
      admitRows(await askProvider('preset_list'), isProviderPreset),
    listAiProviders,
    createAiProvider: async (body: NewAiProvider) =>
      admit(await askProvider('create', { body }), isAiProvider),
    updateAiProvider: async (id: string, body: AiProviderChange) =>
      admit(await askProvider('update', { id, body }), isAiProvider),
    deleteAiProvider: (id: string) => askProvider('delete', { id }),
    setAiProviderCredential: async (id: string, body: AiProviderCredential) =>
      admit(await askProvider('set_credential', { id, body }), isAiProvider),
    /** Somebody has read what it means to let this provider approve what agents do. */
    setAiProviderAutoReviewAcknowledgement: (id: string, acknowledged: boolean) =>
      askProvider('auto_review_ack', { id, acknowledged }),

    addAiProviderModel: async (providerId: string, model_id: string) =>
      admit(await askProvider('model_create', { providerId, body: { model_id } }), isProviderModel),
    setAiProviderDefaultModel: (providerId: string, modelRowId: string) =>
      askProvider('model_set_default', { providerId, modelRowId }),
    deleteAiProviderModel: (providerId: string, modelRowId: string) =>
      askProvider('model_delete', { providerId, modelRowId }),

    async getAiDefaultModelSettings(): Promise<AiModelSelection> {
      try {
        return admit(await ask('default_model_get'), isModelSelection)
      } catch (failure) {
        // An older deployment keeps this choice with its providers.
        if (!isNotOffered(failure)) throw failure
        const chosen = (await listAiProviders()).find((provider) => provider.is_default)
        return {
          provider_config_id: chosen?.id ?? null,
          model: chosen?.default_model ?? null,
        }
      }
    },
    setAiDefaultModelSettings: async (providerConfigId: string | null, model: string | null) =>
      admit(await ask('default_model_set', { providerConfigId, model }), isModelSelection),

    getAiAutoReviewSettings: async () => admit(await ask('auto_review_get'), isAutoReviewSettings),
    /** The Vesk gate stays as it is unless it is given. */
    setAiAutoReviewSettings: async (
      providerConfigId: string | null,
      model: string | null,
      veskEnabled?: boolean,
    ) =>
      admit(
        await ask('auto_review_set', { providerConfigId, model, veskEnabled }),
        isAutoReviewSettings,
      ),

    getAiImageModelSettings: async () => admit(await ask('image_model_get'), isModelSelection),
    setAiImageModelSettings: async (providerConfigId: string | null, model: string | null) =>
      admit(await ask('image_model_set', { providerConfigId, model }), isModelSelection),
    clearAiImageModelSettings: () => ask('image_model_clear'),
  }
}

/** The model that names conversations; without one the model of the chat does. */
export function createSmallModelApi(transport: LoomwellTransport) {
  const request = requestOf(transport)
  return {
    getSettings: async () => admit(await request('GET /admin/ai-small-model'), isModelSelection),
    setSettings: async (provider_config_id: string, model: string) =>
      admit(
        await request('PATCH /admin/ai-small-model', {}, { provider_config_id, model }),
        isModelSelection,
      ),
    clearSettings: () => request('DELETE /admin/ai-small-model'),
  }
}

/** How the deployment picks the model for each request by itself. Older ones don't. */
export function createModelChoiceApi(transport: LoomwellTransport) {
  const request = requestOf(transport)
  // The choices are saved whole: one that was left out here would be gone then.
  const settingsOf = (answer: unknown): ModelChoiceSettings => admit(answer, isModelChoiceSettings)
  return {
    getSettings: async () => settingsOf(await request('GET /admin/ai-model-choice')),
    setSettings: async (settings: ModelChoiceSettings) => {
      const { enabled, provider_config_id, choices, router } = settings
      const body = { enabled, provider_config_id, choices, ...(router && { router }) }
      return settingsOf(await request('PATCH /admin/ai-model-choice', {}, body))
    },
  }
}
