import { createStore } from 'zustand/vanilla'
import {
  createAiProvidersClient,
  createModelChoiceApi,
  createSmallModelApi,
} from '@renderer/services/loomwell/aiProviders/aiProvidersClient'
import type { AiProvider } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { createNotices } from '@renderer/services/saving/notices'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { createResource, type Load } from '@renderer/services/reading/useResource'
import { createProviderStore } from './providers/createProviderStore'

export type AiSettings = ReturnType<typeof createAiSettings>

/** One for each session: what people have begun to save goes on when they look at another section. */
export const aiSettingsOf = onePerConnection(createAiSettings)

/** The providers of the deployment, and which of their models does which work: each is read by itself. */
function createAiSettings(connection: Connection) {
  const { transport } = connection
  const client = createAiProvidersClient(transport)
  const smallModelApi = createSmallModelApi(transport)
  const modelChoiceApi = createModelChoiceApi(transport)
  const read = <Data>(load: Load<Data>) => createResource(connection, { load })

  const providers = read(client.listAiProviders)
  /** Read by whoever shows them. */
  const presets = read(client.listAiProviderPresets)
  const selections = {
    chat: read(client.getAiDefaultModelSettings),
    review: read(client.getAiAutoReviewSettings),
    image: read(client.getAiImageModelSettings),
    small: read(smallModelApi.getSettings),
    choice: read(modelChoiceApi.getSettings),
  }
  const all = [providers, ...Object.values(selections)]
  /** Something was saved, and the providers have not been read since. */
  const unread = createStore<{ hasChange: boolean }>()(() => ({ hasChange: false }))

  /** The deployment has saved something: what it changed elsewhere is read, too. */
  function readAgain() {
    unread.setState({ hasChange: true })
    for (const resource of all) void resource.refresh()
  }
  function changeProviders(change: (now: readonly AiProvider[]) => AiProvider[]) {
    const { data } = providers.store.getState()
    if (data) providers.replace(change(data))
    readAgain()
  }

  return {
    client,
    smallModelApi,
    modelChoiceApi,
    providers,
    presets,
    providerStore: createProviderStore(connection, client),
    notices: createNotices(connection.session),
    ...selections,
    unread,
    readAgain,
    /** Shows a provider as the deployment has just answered it. */
    showProvider: (provider: AiProvider) =>
      changeProviders((now) =>
        now.some(({ id }) => id === provider.id)
          ? now.map((each) => (each.id === provider.id ? provider : each))
          : [...now, provider],
      ),
    changeProvider: (id: string, change: (now: AiProvider) => AiProvider) =>
      changeProviders((now) => now.map((each) => (each.id === id ? change(each) : each))),
    hideProvider: (id: string) => changeProviders((now) => now.filter((each) => each.id !== id)),
    start() {
      const stops = all.map((resource) => resource.start())
      const stopWatching = providers.store.subscribe(({ error, refreshing }) => {
        if (!error && !refreshing) unread.setState({ hasChange: false })
      })
      return () => [...stops, stopWatching].forEach((stop) => stop())
    },
  }
}
