/*
 * Shows the models of one configured provider and adds or deletes them on the deployment, one
 * change at a time. Both changes go through `save`, which gets the request and a `hasArrived`
 * check that reads the provider list again and looks for the outcome there. Meanwhile `edit` holds
 * the pending change, so the list can show an added model early and hide a removed one. The
 * provider itself changes through `changeProvider`, and for a deletion only after `save` reports
 * success.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type {
  AiProviderModel,
  AiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import type { ManagementProps } from './managementProps'
import { focusNewModel, NewModel } from './NewModel'
import { useModelUses } from './useModelUses'

/** The models that can be chosen of this provider. One of them changes at a time. */
export function ProviderModels({ settings, provider }: ManagementProps) {
  const { client, notices, providers, changeProvider } = settings
  const { id, name, models } = provider
  const { save, isSaving } = useListSaving(name, providers, notices)
  const [edit, setEdit] = useState<{ added: string } | { removed: string } | null>(null)
  const usesOf = useModelUses(settings, id)

  const listModels = async () =>
    (await client.listAiProviders()).find((each) => each.id === id)?.models ?? []

  async function add(modelId: string) {
    // Ids from before the request. The lookup below accepts a row only if its id is not among
    // them, so an older row with the same `model_id` is not taken for the new one.
    const known = new Set(models.map((row) => row.id))
    const show = (row: AiProviderModel) =>
      changeProvider(id, (now) => ({ ...now, models: withRow(now, row) }))
    setEdit({ added: modelId })
    const isAdded = await save(async () => show(await client.addAiProviderModel(id, modelId)), {
      done: `Model ${modelId} added.`,
      async hasArrived() {
        const row = (await listModels()).find(
          (each) => !known.has(each.id) && each.model_id === modelId,
        )
        // The answer that would have carried the row may be lost, so the row found in the list is
        // put into the provider here.
        if (row) show(row)
        return row !== undefined
      },
    })
    setEdit(null)
    return isAdded
  }
  async function remove(row: AiProviderModel) {
    const hide = () => changeProvider(id, (now) => withoutRow(now, row))
    setEdit({ removed: row.id })
    const isRemoved = await save(() => client.deleteAiProviderModel(id, row.id), {
      done: 'Model deleted.',
      hasArrived: async () => !(await listModels()).some((each) => each.id === row.id),
    })
    // The row leaves the provider before `edit` is cleared; the other way round, nothing would
    // hide it in between.
    if (isRemoved) hide()
    setEdit(null)
  }

  // A removed row is only filtered out here, so it comes back by itself when the deletion fails
  // and `edit` becomes null.
  const shown = models.filter((row) => !(edit && 'removed' in edit && edit.removed === row.id))
  const isAdding = edit !== null && 'added' in edit
  // The placeholder gives way as soon as a row with the same `model_id` is there, so the model is
  // not listed twice.
  const isNew = isAdding && !models.some(({ model_id }) => model_id === edit.added)
  return (
    <section className="ai-models" aria-label="Configured models">
      <h3>Configured models</h3>
      <ul>
        {shown.map((row) => (
          <li key={row.id}>
            <code>{row.model_id}</code>
            <IconButton
              variant="borderless"
              size="sm"
              aria-label={`Delete ${row.model_id}`}
              title={deletionOf(row.model_id, usesOf(row.model_id))}
              waiting={isSaving}
              onClick={({ currentTarget }) => {
                // Focus moves first, because this button vanishes with its row once the removal
                // begins.
                focusNewModel(currentTarget)
                void remove(row)
              }}
            >
              <Trash2 />
            </IconButton>
          </li>
        ))}
        {isNew && (
          <li>
            <code>{edit.added}</code>
            <span className="settings-row-note">Adding…</span>
          </li>
        )}
      </ul>
      <NewModel isSaving={isSaving} isAdding={isAdding} onAdd={add} />
    </section>
  )
}

/**
 * A row whose id is already present leaves the list as it is, so showing it twice does no harm.
 */
const withRow = ({ models }: AiProvider, row: AiProviderModel) =>
  models.some(({ id }) => id === row.id) ? models : [...models, row]

/**
 * Rows go by `id`, but the default is stored as a `model_id`. Deleting the row of default `large`
 * therefore also sets the default to an empty string.
 */
const withoutRow = (now: AiProvider, { id, model_id }: AiProviderModel): AiProvider => ({
  ...now,
  models: now.models.filter((each) => each.id !== id),
  default_model: now.default_model === model_id ? '' : now.default_model,
})

const deletionOf = (model: string, uses: readonly string[]) =>
  uses.length === 0 ? `Delete ${model}` : `Delete ${model}, which is used by ${uses.join(', ')}`
