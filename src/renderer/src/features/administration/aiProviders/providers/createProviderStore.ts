import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type {
  AiProvider,
  NewAiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import type { AiProvidersClient } from '@renderer/services/loomwell/aiProviders/aiProvidersClient'
import { createSentEntry } from '@renderer/services/saving/sentEntry'
import type { Connection } from '@renderer/services/session/connection'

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
): ProviderStore {
  const sent = createSentEntry(client.listAiProviders)
  return {
    saving: createSaving(clock),
    async add(provider, signal) {
      await sent.begin(provider)
      const added = await client.createAiProvider(provider)
      // Whoever was told that nobody answers may send it again, and means the same provider.
      signal.throwIfAborted()
      sent.forget()
      return added
    },
    async findSent(provider) {
      const found = await sent.find(provider, ({ name }) => name === provider.name)
      if (found) sent.forget()
      return found
    },
    forget: sent.forget,
  }
}
