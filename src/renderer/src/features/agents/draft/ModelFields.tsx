/*
 * Lets people pin a model and a reasoning effort for an agent, or inherit either. Both controls
 * read their policy from the form and send back only the part they change, so the two choices stay
 * independent. The chosen model still decides which efforts are offered.
 */
import { useId } from 'react'
import { ReasoningEffortSelector } from '@renderer/features/chat'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import { REASONING_EFFORTS, type ReasoningEffort } from '@renderer/services/chatStream'
import type { AgentModelChoice } from '@renderer/services/loomwell/agents/agentRecords'
import { modelLabel } from '@renderer/services/loomwell/agents/policyTexts'
import type { DraftForm } from './draftForm'

/**
 * Serves both as the value of the first option and as the mode written into the policy.
 */
const INHERIT = 'inherit_default'

/**
 * Joins provider and model into one key, such as "acme" and "fast" on two lines, because two
 * providers may offer a model of the same id. `chooseModel` splits it again at the line break, so
 * neither part may contain one.
 */
const valueOf = (provider?: string | null, model?: string | null) => `${provider}\n${model}`

/** Without the provider, which stands beside it. */
function readableModelName(provider: string, modelId: string, displayName: string): string {
  // With the provider "Acme", the name "acme/fast" becomes "fast", as case is ignored. A blank
  // name, or one that is nothing but the prefix, gives way to the model's id.
  const name = displayName.trim() || modelId
  const prefix = `${provider.trim()}/`
  const isPrefixed = name.toLowerCase().startsWith(prefix.toLowerCase())
  return (isPrefixed ? name.slice(prefix.length) : name) || modelId
}

interface ModelFieldsProps {
  models: readonly AgentModelChoice[]
  form: DraftForm
  waiting: boolean
  onChange(change: Partial<DraftForm>): void
}

/** Which model an agent uses, and how hard it thinks. */
export function ModelFields({ models, form, waiting, onChange }: ModelFieldsProps) {
  const id = useId()
  const { model_policy, thinking_policy } = form
  // Any mode other than "pinned" counts as inherited.
  const isInherited = model_policy.mode !== 'pinned'
  const value = isInherited ? INHERIT : valueOf(model_policy.provider, model_policy.model)
  // Searches all models, not only the available ones, so a pinned model that is no longer offered
  // still brings its reasoning levels. The inherit value contains no line break and so matches
  // none.
  const choice = models.find((each) => valueOf(each.provider_label, each.model_id) === value)
  const options = models
    .filter(({ available }) => available)
    .map(({ provider_label, model_id, display_name }) => ({
      value: valueOf(provider_label, model_id),
      label: provider_label,
      hint: readableModelName(provider_label, model_id, display_name),
      keywords: `${model_id} ${display_name}`,
    }))

  function chooseModel(chosen: string) {
    const [provider, model] = chosen.split('\n')
    onChange({
      model_policy: chosen === INHERIT ? { mode: INHERIT } : { mode: 'pinned', provider, model },
    })
  }

  const isThinkingInherited = thinking_policy.mode !== 'pinned'
  // Narrows the stored level to one that is known here. For a missing or unknown level this is
  // undefined, and the selector falls back to "medium".
  const kept = REASONING_EFFORTS.find((effort) => effort === thinking_policy.level)
  // Empty for an inherited or unknown model, and then no effort is allowed, not even the kept one.
  // If a model supports only "low" and "high" is kept, both are shown.
  const supported = choice?.supported_thinking_levels ?? []
  // The level that is kept shows also where the model does not know it.
  const efforts = REASONING_EFFORTS.filter(
    (effort) => supported.includes(effort) || (supported.length > 0 && effort === kept),
  )
  return (
    <div className="model-fields">
      <div className="field">
        <label className="field-label" htmlFor={id}>
          Default model
        </label>
        <ComboBox
          id={id}
          ariaLabel="Default model"
          stacked
          waiting={waiting}
          value={value}
          placeholder={isInherited ? undefined : modelLabel(model_policy)}
          options={[{ value: INHERIT, label: 'Inherit default model' }, ...options]}
          onChange={chooseModel}
        />
      </div>
      <div className="field">
        <span className="field-label">Reasoning</span>
        <ReasoningEffortSelector
          value={kept ?? 'medium'}
          allowedEfforts={efforts}
          waiting={waiting}
          inheritance={{
            isInherited: isThinkingInherited,
            // The pinned level is dropped here, so it does not come back when inheriting ends.
            onInherit: () => onChange({ thinking_policy: { mode: 'inherit' } }),
          }}
          onChange={(level: ReasoningEffort) =>
            onChange({ thinking_policy: { mode: 'pinned', level } })
          }
        />
      </div>
    </div>
  )
}
