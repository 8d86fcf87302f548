/*
 * Manages the AI providers, their models and their credentials. A preset fills in what a new
 * provider does not state, and the later routes find the record through providerOf and change it
 * in place, so the shared list shows each change at once. Removing a provider also takes it out of
 * the selections and choices in data that point to it. The credentials sent are validated but not
 * written to the provider record.
 */
import { z } from 'zod'
import { aiProviderPresets, type AiProvider } from '../../data/aiProviders.ts'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

/**
 * The objects are strict so that the union can tell the forms apart: an api_key with an
 * azure_endpoint fails the first form because of the extra key and goes on to the second.
 */
const credential = z.union([
  z.strictObject({ api_key: z.string().min(1) }),
  z.strictObject({ api_key: z.string(), azure_endpoint: z.url(), api_version: z.string() }),
  z.strictObject({ auth_method: z.literal('instance_role') }),
  z.strictObject({
    auth_method: z.literal('assume_role'),
    role_arn: z.string(),
    aws_region_name: z.string(),
    external_id: z.string().optional(),
  }),
  z.strictObject({
    auth_method: z.literal('static_keys'),
    aws_access_key_id: z.string(),
    aws_secret_access_key: z.string(),
    aws_region_name: z.string(),
  }),
])

/** The services whose models the deployment uses, with their credentials. */
export function aiProviderRoutes({ holding }: Routes, { data }: World) {
  const managers = holding('manage_ai_providers')
  const { aiProviders } = data

  // Throws for an unknown id, so callers can use the result without a check and have changed
  // nothing by then.
  function providerOf(id: string): AiProvider {
    const provider = aiProviders.find((each) => each.id === id)
    if (!provider) throw notFound('No such provider')
    return provider
  }

  managers.get('/admin/ai-provider-presets', {}, () => aiProviderPresets)
  managers.get('/admin/ai-providers', {}, () => aiProviders)
  const newProvider = z.strictObject({
    name: z.string().min(1),
    preset_key: z.string(),
    models: z.array(z.string()),
    default_model: z.string().nullable(),
    is_active: z.boolean(),
    auth_method: z.string().nullable(),
    base_url: z.string().nullable().optional(),
    credential: credential.optional(),
    anthropic_workspace_id: z.string().optional(),
  })
  managers.post('/admin/ai-providers', { body: newProvider }, ({ body }) => {
    // Takes the credential out of the fields that are spread into the record below. Only
    // configured tells that one was given.
    const { credential: given, models: modelIds, ...fields } = body
    const preset = aiProviderPresets.find(({ key }) => key === body.preset_key)
    if (!preset) throw invalid('preset_key', 'There is no such preset')
    // The order of the keys matters. Defaults stand before the spread fields, and values that need
    // adjusting stand after them: is_active turns false for Azure whatever was asked. A base_url
    // left out takes that of the preset, while an explicit null stays null. Only a provider added
    // to an empty list starts as the default.
    const provider: AiProvider = {
      id: newId(),
      adapter_type: preset.adapter_type,
      configured: given !== undefined,
      is_default: aiProviders.length === 0,
      allowed_task_modes: ['chat'],
      trust_tier: 'standard',
      supports_priority_service_tier: preset.key === 'fireworks',
      service_tier: null,
      supports_vesk_gate: preset.key === 'openrouter',
      ...fields,
      is_active: body.is_active && preset.adapter_type !== 'azure',
      base_url: body.base_url === undefined ? preset.base_url : body.base_url,
      anthropic_workspace_id: body.anthropic_workspace_id ?? null,
      models: modelIds.map((model_id) => ({ id: newId(), model_id })),
    }
    aiProviders.push(provider)
    return provider
  })
  const providerChange = z.strictObject({
    base_url: z.string().nullable().optional(),
    anthropic_workspace_id: z.string().nullable().optional(),
    service_tier: z.literal('priority').nullable().optional(),
    is_active: z.boolean().optional(),
  })
  managers.patch('/admin/ai-providers/:id', { body: providerChange }, ({ body, param }) => {
    const provider = providerOf(param('id'))
    // Refuses only switching on; an Azure provider can still change its other fields or be sent
    // is_active false.
    if (body.is_active && provider.adapter_type === 'azure')
      throw conflict('Azure providers remain inactive')
    return Object.assign(provider, body)
  })
  managers.delete('/admin/ai-providers/:id', {}, ({ param }) => {
    const provider = providerOf(param('id'))
    aiProviders.splice(aiProviders.indexOf(provider), 1)
    // Empties each selection that names the removed provider, so that no kind of work keeps an id
    // that leads nowhere.
    for (const purpose of ['chat', 'image', 'small', 'review'] as const) {
      if (data.models[purpose].provider_config_id !== provider.id) continue
      data.models[purpose] = { provider_config_id: null, model: null }
    }
    const { choices, router } = data.modelChoice
    // Serves for the settings themselves, a choice and a router, since all three carry
    // provider_config_id.
    const isGone = (choice: { provider_config_id: string | null }) =>
      choice.provider_config_id === provider.id
    // Builds a new object instead of changing the old one. If the removed provider appears in two
    // of three choices, one remains; a router that used its model falls back to the kind "vesk",
    // which names no provider.
    data.modelChoice = {
      ...data.modelChoice,
      ...(isGone(data.modelChoice) && { provider_config_id: null }),
      choices: choices.filter((choice) => !isGone(choice)),
      router: router.kind === 'model' && isGone(router) ? { kind: 'vesk' } : router,
    }
  })
  // The forms with only an api_key carry no auth_method, so the spread adds nothing and the stored
  // method remains.
  managers.post('/admin/ai-providers/:id/credential', { body: credential }, ({ body, param }) =>
    Object.assign(providerOf(param('id')), {
      configured: true,
      ...('auth_method' in body && { auth_method: body.auth_method }),
    }),
  )
  managers.post('/admin/ai-providers/:id/default', {}, ({ param }) => {
    const chosen = providerOf(param('id'))
    // Compares the records themselves, so the chosen provider gets the flag and every other one
    // loses it.
    for (const provider of aiProviders) provider.is_default = provider === chosen
    return chosen
  })
  managers.patch(
    '/admin/ai-providers/:id/auto-review-ack',
    { body: z.strictObject({ acknowledged: z.boolean() }) },
    ({ body, param }) => ({ id: providerOf(param('id')).id, ...body }),
  )
  managers.post(
    '/admin/ai-providers/:providerId/models',
    { body: z.strictObject({ model_id: z.string().min(1) }) },
    ({ body, param }) => {
      const provider = providerOf(param('providerId'))
      // A model_id may stand only once per provider. The row's own id is new each time and is what
      // the model paths below use.
      if (provider.models.some(({ model_id }) => model_id === body.model_id)) {
        throw conflict('This provider has the model already')
      }
      const model = { id: newId(), ...body }
      provider.models.push(model)
      return model
    },
  )
  const MODEL = '/admin/ai-providers/:providerId/models/:modelRowId'
  // Searches only the models of the given provider, so a row id that belongs to another provider
  // is not found.
  const rowOf = (provider: AiProvider, id: string) => {
    const row = provider.models.find((model) => model.id === id)
    if (!row) throw notFound('No such model')
    return row
  }
  managers.put(`${MODEL}/default`, {}, ({ param }) => {
    const provider = providerOf(param('providerId'))
    // Takes the id of a row but stores its model_id, the form in which default_model is also given
    // at creation.
    provider.default_model = rowOf(provider, param('modelRowId')).model_id
    return provider
  })
  managers.delete(MODEL, {}, ({ param }) => {
    const provider = providerOf(param('providerId'))
    // rowOf throws when the row is missing, so indexOf cannot yield -1, with which splice would
    // remove the last model.
    provider.models.splice(provider.models.indexOf(rowOf(provider, param('modelRowId'))), 1)
  })
}
