/*
 * Reads and changes which model does which kind of work, who reviews, and what people may choose
 * between. Every selection that comes into force passes through requireModel, which ties it to a
 * provider's present models. The choices are written to the shared data that the provider routes
 * also change, and a refused request throws before anything is written.
 */
import { z } from 'zod'
import type { ModelChoiceSettings, ModelSelection } from '../../data/aiProviders.ts'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** The models chosen for each kind of work. */
export function modelRoutes({ holding }: Routes, { data }: World) {
  const managers = holding('manage_ai_providers')
  const { aiProviders, models } = data

  function requireModel({ provider_config_id, model }: ModelSelection) {
    const provider = aiProviders.find(({ id }) => id === provider_config_id)
    // A provider that is not found makes the optional chain undefined, so it is refused in the
    // same way as a missing model.
    if (!provider?.models.some(({ model_id }) => model_id === model)) {
      throw invalid('model', 'This provider does not have the model')
    }
  }

  const selection = { provider_config_id: z.string(), model: z.string() }
  const choices = {
    'ai-default-model': 'chat',
    'ai-image-model': 'image',
    'ai-small-model': 'small',
  } as const
  // The key becomes the last part of the path and the value names the entry in models, so a
  // further line in choices brings its own routes.
  for (const [path, purpose] of Object.entries(choices)) {
    managers.get(`/admin/${path}`, {}, () => models[purpose])
    managers.patch(`/admin/${path}`, { body: z.strictObject(selection) }, ({ body }) => {
      requireModel(body)
      models[purpose] = body
      // The default provider follows the chat model: its flag is set and all others are cleared in
      // the same step.
      if (purpose === 'chat') {
        for (const provider of aiProviders) {
          provider.is_default = provider.id === body.provider_config_id
        }
      }
      return body
    })
    // The chat model gets no delete route, so it can be replaced here but not emptied.
    if (purpose === 'chat') continue
    managers.delete(`/admin/${path}`, {}, () => {
      models[purpose] = { provider_config_id: null, model: null }
    })
  }

  const reviewer = () => ({
    ...models.review,
    vesk_supported: aiProviders.some(({ supports_vesk_gate }) => supports_vesk_gate),
    vesk_enabled: data.veskEnabled,
  })
  managers.get('/admin/ai-auto-review', {}, reviewer)
  const review = z.strictObject({ ...selection, vesk_enabled: z.boolean().optional() })
  managers.patch('/admin/ai-auto-review', { body: review }, ({ body }) => {
    // vesk_enabled is stored on data and not in the review selection, so it is split off before
    // the rest is checked and saved.
    const { vesk_enabled, ...chosen } = body
    requireModel(chosen)
    models.review = chosen
    // Leaving the flag out keeps the stored one; an explicit false still counts, since ?? passes
    // over only null and undefined.
    data.veskEnabled = vesk_enabled ?? data.veskEnabled
    return reviewer()
  })

  // A router of kind "model" depends on the flag in the settings alone. Otherwise the provider
  // named in provider_config_id must exist and support the gate.
  const isRoutable = (settings: ModelChoiceSettings): boolean => {
    const { provider_config_id, router } = settings
    if (router.kind === 'model') return settings.supports_model_router
    return aiProviders.some(
      ({ id, supports_vesk_gate }) => id === provider_config_id && supports_vesk_gate,
    )
  }
  managers.get('/admin/ai-model-choice', {}, () => data.modelChoice)
  managers.patch('/admin/ai-model-choice', { body: modelChoice }, ({ body }) => {
    // The merge is shallow: a list of choices replaces the stored list as a whole, while a router
    // left out remains.
    const next = { ...data.modelChoice, ...body }
    const { enabled, choices, router } = next
    // Provider and model together identify a choice. Two entries with the same pair but different
    // reasons give a set of 1 against a length of 2 and are refused.
    if (
      new Set(choices.map(({ provider_config_id: id, model }) => `${id} ${model}`)).size <
      choices.length
    )
      throw invalid('choices', 'A model stands there twice')
    // While the feature is off, a draft may be empty or name models that no provider has.
    // Switching it on checks the merged settings, stored parts included.
    if (enabled) {
      if (choices.length === 0) throw invalid('choices', 'Expected a choice')
      if (!isRoutable(next)) throw invalid('router', 'Nothing can choose between the models')
      for (const choice of choices) requireModel(choice)
      if (router.kind === 'model') requireModel(router)
    }
    data.modelChoice = next
    return next
  })
}

/**
 * Unlike the selection for the single models, these fields refuse empty text already in the
 * schema.
 */
const selected = { provider_config_id: z.string().min(1), model: z.string().min(1) }
const modelChoice = z.strictObject({
  enabled: z.boolean(),
  provider_config_id: z.string().nullable(),
  choices: z
    .array(z.strictObject({ ...selected, reason: z.string().trim().min(1).max(300) }))
    .max(20),
  router: z
    .discriminatedUnion('kind', [
      z.strictObject({ kind: z.literal('vesk') }),
      z.strictObject({ kind: z.literal('model'), ...selected }),
    ])
    .optional(),
})
