/*
 * Edits the models in the draft of a provider that does not exist yet. Nothing is sent from here:
 * each action passes a changed part of the form to `onChange`, and the new form comes back through
 * the props. `withModel` and `withoutModel` compute the list and the default together, so the two
 * stay in step.
 */
import { Trash2 } from 'lucide-react'
import { useId } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { pressable } from '@renderer/kit/controls/pressable'
import type { AiProviderPreset } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { focusNewModel, NewModel } from './NewModel'
import { type SetupForm, withModel, withoutModel } from './setupForm'

interface SetupModelsProps {
  preset: AiProviderPreset
  form: SetupForm
  isSaving: boolean
  onChange(part: Partial<SetupForm>): void
}

/** The models that the provider starts with. One of them is its default. */
export function SetupModels({ preset, form, isSaving, onChange }: SetupModelsProps) {
  // The radio buttons share this as their name, which makes them one group, apart from other
  // groups on the page.
  const id = useId()
  // A model that the preset does not recommend has no display name and is shown by its id.
  const labelOf = (model: string) =>
    preset.recommended_models?.find((each) => each.id === model)?.display ?? model

  // The draft takes the model at once, so success is reported without waiting for an answer.
  function add(model: string) {
    onChange(withModel(form, model))
    return true
  }
  return (
    <section className="ai-models" aria-label="Models">
      <h3>Models</h3>
      <ul>
        {form.models.map((model) => {
          // Only models other than the default get a remove button, so another must be made
          // default before this one can go.
          const label = labelOf(model)
          const isDefault = model === form.defaultModel
          return (
            <li key={model} title={model}>
              <label className="ai-model-default">
                <input
                  type="radio"
                  name={id}
                  aria-label={`Make ${label} default`}
                  checked={isDefault}
                  onChange={() => onChange({ defaultModel: model })}
                  {...pressable({ waiting: isSaving })}
                />
                {label}
              </label>
              {isDefault ? (
                <span className="settings-tag">Default</span>
              ) : (
                <IconButton
                  variant="borderless"
                  size="sm"
                  aria-label={`Remove ${label}`}
                  title={`Remove ${label}`}
                  waiting={isSaving}
                  onClick={({ currentTarget }) => {
                    // The pressed button disappears with its row, so the focus has to leave it
                    // first.
                    focusNewModel(currentTarget)
                    onChange(withoutModel(form, model))
                  }}
                >
                  <Trash2 />
                </IconButton>
              )}
            </li>
          )
        })}
      </ul>
      <NewModel isSaving={isSaving} listed={form.models} onAdd={add} />
    </section>
  )
}
