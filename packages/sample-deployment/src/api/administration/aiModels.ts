import { z } from 'zod'
import type { ModelSelection } from '../../data/administration.ts'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** The models chosen for each kind of work. */
export function modelRoutes({ holding }: Routes, { data }: World) {
  const managers = holding('manage_ai_providers')
  const { aiProviders, models } = data

  function requireModel({ provider_config_id, model }: ModelSelection) {
    const provider = aiProviders.find(({ id }) => id === provider_config_id)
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
  for (const [path, purpose] of Object.entries(choices)) {
    managers.get(`/admin/${path}`, {}, () => models[purpose])
    managers.patch(`/admin/${path}`, { body: z.strictObject(selection) }, ({ body }) => {
      requireModel(body)
      models[purpose] = body
      return body
    })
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
    const { vesk_enabled, ...chosen } = body
    requireModel(chosen)
    models.review = chosen
    data.veskEnabled = vesk_enabled ?? data.veskEnabled
    return reviewer()
  })
}
