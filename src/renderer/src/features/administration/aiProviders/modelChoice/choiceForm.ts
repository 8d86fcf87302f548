import { uniqueId } from '@shared/ids/uniqueId'
import { type Checked, exactly, flag, having, listOf, nullable, text } from '@shared/json/checks'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import {
  type AiProvider,
  isModelRouter,
  type ModelChoiceSettings,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { mergeChanges } from '@renderer/services/drafts/mergeChanges'
import { modelKey, type ModelOption } from '../modelOptions'

export const MOST_CHOICES = 20
export const LONGEST_REASON = 300

const isChoiceRow = exactly({
  /** It stays when another model is chosen, so that the row can be told from those that others add. */
  id: text,
  /** Both are empty while nothing is chosen. What newer deployments say besides goes back as it came. */
  chosen: having({ provider_config_id: text, model: text }),
  reason: text,
})
export type ChoiceRow = Checked<typeof isChoiceRow>

const isChoiceForm = exactly({
  isOn: flag,
  router: isModelRouter,
  /** Whose Vesk gate decides. */
  veskProvider: nullable(text),
  rows: listOf(isChoiceRow),
})
export type ChoiceForm = Checked<typeof isChoiceForm>

/** What somebody has changed, and from what: others may save something meanwhile. */
export const isChoiceDraft = exactly({ before: isChoiceForm, mine: isChoiceForm })
export type ChoiceDraft = Checked<typeof isChoiceDraft>

export const emptyChoice = (): ChoiceRow => ({
  id: uniqueId(),
  chosen: { provider_config_id: '', model: '' },
  reason: '',
})
const isEmpty = ({ chosen, reason }: ChoiceRow) => !chosen.model && !reason.trim()

export function formOf({
  enabled,
  router = { kind: 'vesk' },
  provider_config_id,
  choices,
}: ModelChoiceSettings): ChoiceForm {
  const rows = choices.map(({ reason, ...chosen }) => ({ id: modelKey(chosen), chosen, reason }))
  return { isOn: enabled, router, veskProvider: provider_config_id, rows }
}

/** As it is sent, to a deployment that has these settings now. */
export const settingsOf = (
  form: ChoiceForm,
  now: ModelChoiceSettings,
  means: ChoiceMeans,
): ModelChoiceSettings => ({
  enabled: form.isOn,
  provider_config_id: veskProviderOf(form, means),
  choices: form.rows.map(({ chosen, reason }) => ({ ...chosen, reason: reason.trim() })),
  // An older deployment knows of no router.
  ...((now.router ?? now.supports_model_router) && { router: form.router }),
})

/** A choice that is switched off needs nothing that was never filled in. */
export const withSwitch = (form: ChoiceForm, isOn: boolean): ChoiceForm => {
  const rows = isOn ? form.rows : form.rows.filter((row) => !isEmpty(row))
  return { ...form, isOn, rows: isOn && rows.length === 0 ? [emptyChoice()] : rows }
}

/** Puts the changes of a person on what is saved now. A model that both have added stands there once. */
export function withChanges({ before, mine }: ChoiceDraft, now: ChoiceForm): ChoiceForm {
  const isWhole = (place: readonly string[]) => place[0] === 'router' || place[2] === 'chosen'
  const merged = mergeChanges(before, mine, now, { isWhole })
  const own = new Set(mine.rows.map(({ id }) => id))
  const ownModels = new Set(mine.rows.map(({ chosen }) => modelKey(chosen)))
  const rows = merged.rows.filter(
    ({ id, chosen }) => own.has(id) || !ownModels.has(modelKey(chosen)),
  )
  return { ...merged, rows }
}

/** Whether two forms would store the same. */
export const isSameChoice = (one: ChoiceForm, other: ChoiceForm): boolean => {
  const content = ({ rows, ...form }: ChoiceForm) => ({
    ...form,
    rows: rows.map(({ chosen, reason }) => `${modelKey(chosen)}\n${reason}`).toSorted(),
  })
  return hasSameContent(content(one), content(other))
}

export interface ChoiceMeans {
  options: readonly ModelOption[]
  /** Those with a Vesk gate. */
  veskProviders: readonly AiProvider[]
  canRouteByModel: boolean
}

const isOffered = (chosen: ChoiceRow['chosen'], { options }: ChoiceMeans) =>
  options.some(({ value }) => value === modelKey(chosen))

/** Nobody has to choose the only one. */
export const veskProviderOf = ({ veskProvider }: ChoiceForm, { veskProviders }: ChoiceMeans) =>
  veskProvider ?? (veskProviders.length === 1 ? (veskProviders[0]?.id ?? null) : null)

/** Whether something can decide between the models. */
export function isRoutable(form: ChoiceForm, means: ChoiceMeans): boolean {
  const { kind, provider_config_id = '', model = '' } = form.router
  if (kind === 'model')
    return means.canRouteByModel && isOffered({ provider_config_id, model }, means)
  // The deployment knows another kind better than this program.
  return kind !== 'vesk' || means.veskProviders.some(({ id }) => id === veskProviderOf(form, means))
}

/** Why the form cannot be saved; null when it can. */
export function problemOf(form: ChoiceForm, means: ChoiceMeans): string | null {
  const { isOn, rows } = form
  if (isOn && !isRoutable(form, means)) return 'Choose a router first.'
  if (isOn && rows.length === 0) return 'Add a choice first.'
  if (rows.some(({ chosen, reason }) => !chosen.model || !reason.trim()))
    return isOn
      ? 'Each choice needs a model and a reason.'
      : 'A choice is half filled in. Switch the selection on to complete or remove it.'
  if (rows.some(({ reason }) => reason.length > LONGEST_REASON)) return 'A reason is too long.'
  if (isOn && !rows.every(({ chosen }) => isOffered(chosen, means)))
    return 'A chosen model is unavailable.'
  const models = new Set(rows.map(({ chosen }) => modelKey(chosen)))
  return models.size < rows.length ? 'Each model can stand there only once.' : null
}
