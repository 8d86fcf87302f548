import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type {
  AiProvider,
  NewAiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import type { AiProvidersClient } from '@renderer/services/loomwell/aiProviders/aiProvidersClient'
import type { Connection } from '@renderer/services/session/connection'
import type { Resource } from '@renderer/services/reading/useResource'

/** Adds providers. It outlasts their form, so that none is added twice when people leave it meanwhile. */
export interface ProviderStore {
  readonly saving: Saving
  add(provider: NewAiProvider, signal: AbortSignal): Promise<AiProvider>
  /** Looks for a provider that has arrived although its answer was lost. */
  findSent(provider: NewAiProvider): Promise<AiProvider | undefined>
  /** The next provider is another one. */
  forget(): void
}

export function createProviderStore(
  { clock }: Pick<Connection, 'clock'>,
  client: Pick<AiProvidersClient, 'createAiProvider' | 'listAiProviders'>,
  providers: Resource<AiProvider[]>,
): ProviderStore {
  /** The ids from before the first attempt. */
  let before: ReadonlySet<string> | null = null
  let lastSent = ''

  async function readIds() {
    if (!providers.store.getState().data) await providers.refresh()
    const { data } = providers.store.getState()
    return data && new Set(data.map(({ id }) => id))
  }
  function forget() {
    before = null
    lastSent = ''
  }

  return {
    saving: createSaving(clock),
    async add(provider, signal) {
      before ??= await readIds()
      lastSent = JSON.stringify(provider)
      const added = await client.createAiProvider(provider)
      // Whoever was told that nobody answers may send it again, and means the same provider.
      signal.throwIfAborted()
      forget()
      return added
    },
    async findSent(provider) {
      const known = before
      // Another key or another name would be lost if an earlier provider were taken for this one.
      if (!known || lastSent !== JSON.stringify(provider)) return undefined
      const found = (await client.listAiProviders()).find(
        ({ id, name }) => !known.has(id) && name === provider.name,
      )
      if (found) forget()
      return found
    },
    forget,
  }
}
