import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { connectAsPage, signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import {
  createAiProvidersClient,
  createModelChoiceApi,
  createSmallModelApi,
} from './aiProvidersClient'

const ADMINISTRATOR = 3

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await startDeployment()
})

it.each(runtimes)('sets up the services of the models %s', async (_, connect) => {
  const client = createAiProvidersClient(connect(signInTo(deployment, ADMINISTRATOR).session))
  const [preset] = await client.listAiProviderPresets()
  if (!preset) throw new Error('The sample needs a preset.')
  const { id } = await client.createAiProvider({
    name: 'Second',
    preset_key: preset.key,
    models: preset.models ?? [],
    default_model: null,
    is_active: true,
    auth_method: 'api_key',
  })
  await client.updateAiProvider(id, { base_url: null, service_tier: 'priority' })
  expect(await client.setAiProviderCredential(id, { api_key: 'k' })).toMatchObject({
    configured: true,
    service_tier: 'priority',
  })
  await client.setAiProviderAutoReviewAcknowledgement(id, true)
  const row = await client.addAiProviderModel(id, 'lumen-3')
  await client.setAiProviderDefaultModel(id, row.id)

  await client.setAiDefaultModelSettings(id, 'lumen-3')
  expect(await client.getAiDefaultModelSettings()).toMatchObject({ model: 'lumen-3' })
  await client.setAiImageModelSettings(id, 'lumen-3')
  await client.clearAiImageModelSettings()
  expect(await client.getAiImageModelSettings()).toMatchObject({ model: null })
  await client.setAiAutoReviewSettings(id, 'lumen-3', true)
  await client.setAiAutoReviewSettings(id, 'lumen-2')
  expect(await client.getAiAutoReviewSettings()).toMatchObject({
    model: 'lumen-2',
    vesk_enabled: true,
  })

  await client.deleteAiProviderModel(id, row.id)
  await client.deleteAiProvider(id)
  expect(await client.listAiProviders()).toHaveLength(1)
})

it('finds the default model of an older deployment among its providers', async () => {
  const client = createAiProvidersClient(connectAsPage(signInTo(deployment, ADMINISTRATOR).session))
  const [provider] = deployment.data.aiProviders
  const answerWith = (status: number) =>
    deployment.faults.add({ path: '/v1/admin/ai-default-model', answer: { status } })
  answerWith(405)
  const chosen = { provider_config_id: provider?.id, model: 'lumen-2' }
  expect(await client.getAiDefaultModelSettings()).toEqual(chosen)
  if (provider) provider.is_default = false
  answerWith(404)
  const none = { provider_config_id: null, model: null }
  expect(await client.getAiDefaultModelSettings()).toEqual(none)
  answerWith(500)
  await expect(client.getAiDefaultModelSettings()).rejects.toMatchObject({ httpStatus: 500 })
})

it.each(runtimes)('chooses who names conversations %s', async (_, connect) => {
  const smallModelApi = createSmallModelApi(connect(signInTo(deployment, ADMINISTRATOR).session))
  const { provider_config_id } = await smallModelApi.getSettings()
  const chosen = await smallModelApi.setSettings(provider_config_id ?? '', 'lumen-2')
  expect(chosen).toMatchObject({ model: 'lumen-2' })
  await smallModelApi.clearSettings()
  expect(await smallModelApi.getSettings()).toMatchObject({ model: null })
})

it.each(runtimes)('sets how models are picked for each request %s', async (_, connect) => {
  const api = createModelChoiceApi(connect(signInTo(deployment, ADMINISTRATOR).session))
  const settings = await api.getSettings()
  const chosen = {
    provider_config_id: deployment.data.aiProviders[0]?.id ?? '',
    model: 'lumen-2',
  }
  const next = {
    ...settings,
    enabled: true,
    choices: [{ ...chosen, reason: 'Long texts' }],
    router: { kind: 'model', ...chosen } as const,
  }
  await api.setSettings(next)
  expect(await api.getSettings()).toEqual(next)
})
