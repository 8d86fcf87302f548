/*
 * Checks how a set-up form becomes a request body and how its model list keeps a default. The
 * table test starts each case from one preset, overrides part of the form and compares the whole
 * body, so fields of another credential kind would show up as a failure. The other two tests cover
 * the sentences for incomplete forms and the moving default.
 */
import { expect, it } from 'vitest'
import type { AiProviderPreset } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { EMPTY_CREDENTIAL } from './credential'
import { newProviderOf, type SetupForm, setupOf, withModel, withoutModel } from './setupForm'

const preset: AiProviderPreset = {
  key: 'northlight',
  name: 'Northlight',
  adapter_type: 'api_key',
  auth_method: 'api_key',
  base_url: 'https://models.example/v1',
  models: ['large', 'small'],
  default_model: 'large',
}
/**
 * The spaces around the key show that values are trimmed: `key` is expected in the body.
 */
const withKey = { ...EMPTY_CREDENTIAL, apiKey: ' key ' }
/**
 * With no method in the preset, the form is expected to fall back to `instance_role`.
 */
const bedrock = { ...preset, adapter_type: 'bedrock', auth_method: null }

// Each row holds a title, the preset, what was typed, and only those parts of the body that differ
// from the common expectation below.
it.each<[string, AiProviderPreset, Partial<SetupForm>, object]>([
  ['as the preset says', preset, {}, { credential: { api_key: 'key' }, auth_method: 'api_key' }],
  ['no address', preset, { baseUrl: ' ' }, { base_url: null }],
  [
    'a role of another account',
    bedrock,
    { method: 'assume_role', credential: { ...withKey, roleArn: 'arn:aws', region: 'eu-1' } },
    {
      auth_method: 'assume_role',
      credential: { auth_method: 'assume_role', role_arn: 'arn:aws', aws_region_name: 'eu-1' },
    },
  ],
  [
    'the role of its machine',
    bedrock,
    { credential: EMPTY_CREDENTIAL },
    { auth_method: 'instance_role', credential: { auth_method: 'instance_role' } },
  ],
  [
    'a workspace',
    { ...preset, supports_anthropic_workspace: true },
    { workspaceId: ' w1 ' },
    { anthropic_workspace_id: 'w1' },
  ],
])('sends only what was chosen: %s', (_, of, typed, sent) => {
  // What was typed comes last, so a row can replace the filled-in credential, as the machine role
  // does with an empty one.
  const body = newProviderOf(of, { ...setupOf(of), credential: withKey, ...typed })
  // `toEqual` passes over undefined properties, so a body may carry an undefined field that is not
  // listed here.
  expect(body).toEqual({
    name: 'Northlight',
    preset_key: 'northlight',
    models: ['large', 'small'],
    default_model: 'large',
    is_active: true,
    auth_method: 'api_key',
    credential: { api_key: 'key' },
    ...sent,
  })
})

it('waits for a complete credential, and for a model', () => {
  // Only the key is filled in. Azure also requires an endpoint and an API version, so the
  // credential counts as incomplete.
  const azure = { ...preset, adapter_type: 'azure' }
  const form = { ...setupOf(azure), credential: withKey }
  expect(newProviderOf(azure, form)).toBe('Fill in the credential first.')
  // The credential is complete here, which leaves the empty model list as the one thing to
  // complain about.
  const empty = { ...preset, models: [], default_model: null }
  expect(newProviderOf(empty, { ...setupOf(empty), credential: withKey })).toBe(
    'Add a model first.',
  )
})

it('always has a default among its models', () => {
  // The first model, `a`, becomes the default and stays so when `b` is added. Removing `a` passes
  // the default to `b`, and removing the last model leaves it empty.
  const one = withModel({ models: [], defaultModel: '' }, 'a')
  const two = withModel(one, 'b')
  expect(two).toEqual({ models: ['a', 'b'], defaultModel: 'a' })
  expect(withoutModel(two, 'a')).toEqual({ models: ['b'], defaultModel: 'b' })
  expect(withoutModel(one, 'a')).toEqual({ models: [], defaultModel: '' })
})
