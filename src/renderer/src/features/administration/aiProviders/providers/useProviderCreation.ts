import { useRef } from 'react'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import type {
  AiProvider,
  NewAiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { useListSaving } from '@renderer/services/useListSaving'
import type { AiSettings } from '../createAiSettings'

/** Adds a provider, and only one of it when the answer to the first attempt was lost. */
export function useProviderCreation(
  { client, providers, showProvider }: AiSettings,
  tell: (notice: Notice | null) => void,
) {
  const { save, isSaving } = useListSaving('AI provider', providers, { tell })
  /** Those from before the first attempt. */
  const known = useRef<ReadonlySet<string>>(null)
  const lastSent = useRef('')

  /** Resolves with its id, or null when it was not added. */
  async function create(body: NewAiProvider, secrets: readonly string[]): Promise<string | null> {
    const { data } = providers.store.getState()
    known.current ??= data && new Set(data.map(({ id }) => id))
    const content = JSON.stringify(body)
    let created: AiProvider | undefined

    async function hasArrived() {
      const before = known.current
      // Another key or another name would be lost if an earlier provider were taken for this one.
      if (!before || lastSent.current !== content) return false
      created = (await client.listAiProviders()).find(
        ({ id, name }) => !before.has(id) && name === body.name,
      )
      return created !== undefined
    }
    const write = async () => {
      lastSent.current = content
      created = await client.createAiProvider(body)
    }
    const done = `Provider "${body.name}" added.`
    await save(write, { done, secrets, addsEntry: true, hasArrived })
    if (!created) return null
    showProvider(created)
    return created.id
  }
  return { create, isSaving }
}
