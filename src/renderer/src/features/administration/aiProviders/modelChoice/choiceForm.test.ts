/*
 * Checks how a person's draft of model choices is merged with what is saved now, how it is sent,
 * and what keeps it from being saved. Small builders make providers, choices and settings; draftOf
 * keeps the form of some settings beside a changed copy. The merge tests hand such a draft to
 * withChanges with the form of later settings, and the table at the end gives changed forms to
 * problemOf.
 */
import { expect, it } from 'vitest'
import type { AiProvider } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { modelOptionsOf } from '../modelOptions'
import {
  type ChoiceForm,
  type ChoiceMeans,
  emptyChoice,
  formOf,
  isChoiceDraft,
  problemOf,
  settingsOf,
  withChanges,
  withSwitch,
} from './choiceForm'

/**
 * Active, configured and allowed to chat, because modelOptionsOf leaves out a provider that lacks
 * one of these.
 */
const provider = (id: string, models: string[], gate = false): AiProvider => ({
  id,
  name: id,
  models: models.map((model_id) => ({ id: model_id, model_id })),
  is_active: true,
  configured: true,
  allowed_task_modes: ['chat'],
  supports_vesk_gate: gate,
})
const router = provider('router', ['quick'], true)
/**
 * With a single Vesk provider, a form whose veskProvider is null falls back to 'router'.
 */
const means: ChoiceMeans = {
  options: modelOptionsOf([provider('north', ['large', 'small', 'new']), router]),
  veskProviders: [router],
  canRouteByModel: true,
}
const choice = (model: string, reason = `For ${model} things`) => ({
  provider_config_id: 'north',
  model,
  reason,
})
/**
 * It names no router, so formOf fills in the Vesk kind; supports_model_router makes settingsOf
 * send it.
 */
const saved = (...choices: ReturnType<typeof choice>[]) => ({
  enabled: true,
  provider_config_id: null,
  choices,
  supports_model_router: true,
})
const draftOf = (settings: ReturnType<typeof saved>, change: (form: ChoiceForm) => ChoiceForm) => {
  const before = formOf(settings)
  return { before, mine: change(before) }
}
/**
 * The row keeps its id and reason: after withModel('new') the first row still has the id made from
 * 'large' and says 'For large things'.
 */
const withModel = (model: string) => (form: ChoiceForm) => ({
  ...form,
  rows: form.rows.map((row, index) =>
    index === 0 ? { ...row, chosen: { provider_config_id: 'north', model } } : row,
  ),
})

it('changes only what this person has changed, whatever others have saved meanwhile', () => {
  const draft = draftOf(saved(choice('large'), choice('small')), withModel('new'))
  const theirs = { ...saved(choice('large'), choice('small', 'Better'), choice('quick')) }
  const sent = settingsOf(withChanges(draft, formOf(theirs)), theirs, means)
  expect(sent).toMatchObject({
    provider_config_id: 'router',
    router: { kind: 'vesk' },
    choices: [choice('new', 'For large things'), choice('small', 'Better'), choice('quick')],
  })
})

it('keeps what was typed beside members of a choice that only newer deployments know', () => {
  const theirs = saved(Object.assign(choice('large'), { effort: 'high' }), choice('small'))
  expect(isChoiceDraft(draftOf(theirs, withModel('new')))).toBe(true)
})

it('finds its own choice among those that a lost answer left there', () => {
  const draft = draftOf(saved(choice('large'), choice('small')), withModel('new'))
  const stored = saved(choice('new', 'For large things'), choice('small'))
  const models = withChanges(draft, formOf(stored)).rows.map(({ chosen }) => chosen.model)
  expect(models.toSorted()).toEqual(['new', 'small'])
})

it.each<[string, (form: ChoiceForm) => ChoiceForm, string | null]>([
  ['complete', (form) => form, null],
  [
    'a blank reason',
    (form) => ({ ...form, rows: form.rows.map((row) => ({ ...row, reason: ' ' })) }),
    'reason',
  ],
  ['the same model twice', withModel('small'), 'only once'],
  ['a model that is gone', withModel('gone'), 'unavailable'],
  [
    'a model that is gone, switched off',
    (form) => withSwitch(withModel('gone')(form), false),
    null,
  ],
  ['no choice', (form) => ({ ...form, rows: [] }), 'Add a choice'],
  [
    'an empty row, switched off',
    (form) => withSwitch({ ...form, rows: [emptyChoice()] }, false),
    null,
  ],
  ['a router that is gone', (form) => ({ ...form, veskProvider: 'gone' }), 'router'],
  [
    'a router that is gone, switched off',
    (form) => ({ ...form, isOn: false, veskProvider: 'gone' }),
    null,
  ],
])('says what keeps the choices from being saved: %s', (_, change, problem) => {
  // Both lists start valid, so a problem comes from the change alone: withModel('small') leaves
  // two rows with one distinct key, and 1 < 2 gives the 'only once' message.
  const found = problemOf(change(formOf(saved(choice('large'), choice('small')))), means)
  if (problem) expect(found).toContain(problem)
  else expect(found).toBeNull()
})
