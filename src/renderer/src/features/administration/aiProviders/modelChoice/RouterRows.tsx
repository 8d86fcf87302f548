/*
 * Lets an administrator choose what decides between the models: Vesk or, where the server supports
 * it, one of the usable models. Current values come from the form, and changes go back as partial
 * forms through onChange. Where models cannot route there is no router field, and a problem
 * appears as plain text instead.
 */
import { useId } from 'react'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import { Select } from '@renderer/kit/controls/Select'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { modelKey } from '../modelOptions'
import { type ChoiceForm, type ChoiceMeans, isRoutable, veskProviderOf } from './choiceForm'

/**
 * The value equals the router kind, which is how the current router is matched to this entry.
 */
const VESK = { value: 'vesk', label: 'Vesk', hint: 'OpenRouter Decisions API' }

interface RouterRowsProps {
  form: ChoiceForm
  means: ChoiceMeans
  isSaving: boolean
  onChange(part: Partial<ChoiceForm>): void
}

/** Who decides between the models. */
export function RouterRows({ form, means, isSaving, onChange }: RouterRowsProps) {
  const id = useId()
  const { options, veskProviders, canRouteByModel } = means
  const { router, veskProvider } = form
  const problem = routerProblem(form, means)

  const { kind, provider_config_id = '', model } = router
  // Vesk is identified by its kind and a model by the key that the options use, so both fit into
  // one list.
  const value = model === undefined ? kind : modelKey({ provider_config_id, model })
  const routers = [VESK, ...options]
  const isListed = routers.some((option) => option.value === value)
  // Keeps a router that is no longer offered visible in the field. A model is marked as
  // unavailable; a kind without a model gets just a readable label.
  const unlisted = { value, label: model ?? plainWords(kind), hint: model && 'Unavailable' }

  function choose(chosen: string) {
    // Without this, picking the unlisted entry again would find no option and quietly switch the
    // router to Vesk.
    if (chosen === value) return
    const option = options.find((each) => each.value === chosen)
    onChange({
      router: option
        ? { kind: 'model', provider_config_id: option.provider.id, model: option.model }
        : { kind: 'vesk' },
    })
  }

  // A single provider leaves nothing to decide, so with only "a" available and none stored the
  // field is hidden. If "b" is stored but only "a" is available, it appears so that the stale
  // choice can be replaced.
  const hasVeskChoice =
    router.kind === 'vesk' &&
    (veskProviders.length > 1 ||
      (veskProvider !== null && !veskProviders.some((each) => each.id === veskProvider)))
  return (
    <>
      {canRouteByModel ? (
        <SettingRow label="Router" htmlFor={`${id}-router`} help={problem} hasField>
          <ComboBox
            stacked
            id={`${id}-router`}
            ariaLabel="Model router"
            options={isListed ? routers : [...routers, unlisted]}
            value={value}
            waiting={isSaving}
            onChange={choose}
          />
        </SettingRow>
      ) : (
        problem && <p className="ai-models-status">{problem}</p>
      )}
      {hasVeskChoice && (
        <SettingRow label="Vesk provider" htmlFor={`${id}-vesk`} hasField>
          <Select
            id={`${id}-vesk`}
            value={veskProviders.find((each) => each.id === veskProviderOf(form, means))?.id ?? ''}
            options={[
              { value: '', label: 'Choose a provider', hidden: true },
              ...veskProviders.map((each) => ({ value: each.id, label: each.name })),
            ]}
            waiting={isSaving}
            onChange={(chosen) => onChange({ veskProvider: chosen })}
          />
        </SettingRow>
      )}
    </>
  )
}

/**
 * Explains why the chosen router cannot work, or returns null if it can. Vesk needs at least one
 * suitable provider, and the advice to use a model is added only where the server accepts one.
 */
function routerProblem(form: ChoiceForm, means: ChoiceMeans): string | null {
  const { router } = form
  if (router.kind === 'vesk')
    return means.veskProviders.length > 0
      ? null
      : `Vesk requires a configured OpenRouter preset.${means.canRouteByModel ? ' Or choose a configured model as the router.' : ''}`
  // Reached for routers other than Vesk. The stored model name is put in the message, since the
  // options may no longer contain it.
  return isRoutable(form, means)
    ? null
    : `${router.model} · router unavailable. Choose another router or disable automatic model selection.`
}
