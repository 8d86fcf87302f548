import type {
  AiProvider,
  NewAiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import type { AiSettings } from '../aiSettingsOf'

/** Adds a provider, and only one of it when the answer to the first attempt was lost. */
export function useProviderCreation(settings: AiSettings) {
  const { notices, providers, providerStore, showProvider } = settings
  const { save, isSaving } = useListSaving('AI provider', providers, notices, providerStore.saving)

  /** Resolves with its id, or null when it was not added. */
  async function create(body: NewAiProvider, secrets: readonly string[]): Promise<string | null> {
    let created: AiProvider | undefined
    const write = async (signal: AbortSignal) => {
      created = await providerStore.add(body, signal)
    }
    const hasArrived = async () => {
      created = await providerStore.findSent(body)
      return created !== undefined
    }
    const done = `Provider "${body.name}" added.`
    await save(write, { done, secrets, hasArrived })
    if (!created) return null
    showProvider(created)
    return created.id
  }
  return { create, isSaving }
}
