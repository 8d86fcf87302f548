import { latest } from '@shared/async/latest'
import type { Clock } from '@shared/time/clock'
import type { StoreApi } from 'zustand/vanilla'
import type { KnowledgeFolder, SpacesClient } from '@renderer/services/loomwell/knowledge/spaces'
import { isFinalFailure, readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import type { TreeScope } from './createFolderListings'
import { sortKnowledgeFolders, type SpacesTreeState } from './treeState'

interface SpacesListPorts {
  client: Pick<SpacesClient, 'getKnowledgeFolders'>
  clock: Clock
  store: StoreApi<SpacesTreeState>
  scope(): TreeScope
}

/** The Spaces that a person can see. Only the answer to the newest request counts. */
export function createSpacesList({ client, clock, store, scope }: SpacesListPorts) {
  const requests = latest()

  async function load() {
    const { companyWide, signal: scopeSignal } = scope()
    const signal = requests(scopeSignal)
    const read = () =>
      client.getKnowledgeFolders(companyWide).catch((failure: unknown) => {
        const { spacesStatus } = store.getState()
        if (!signal.aborted && spacesStatus === 'loading') {
          store.setState({ spacesStatus: 'unavailable' })
        }
        throw failure
      })
    try {
      const spaces = await readUntilAnswered(read, signal, clock)
      store.setState({ spaces: sortKnowledgeFolders(spaces), spacesStatus: 'known' })
    } catch (failure) {
      if (!signal.aborted && isFinalFailure(failure)) {
        // Whom the deployment refuses the list has no Spaces here.
        store.setState({ spaces: [], spacesStatus: 'known' })
      }
    }
  }

  return {
    load,

    /** Shows a Space that was made or changed here. An answer from before would leave it out again. */
    show(space: KnowledgeFolder) {
      store.setState(({ spaces }) => ({
        spaces: sortKnowledgeFolders([...spaces.filter(({ id }) => id !== space.id), space]),
      }))
      void load()
    },

    /** Leaves out a Space that is no more. */
    hide(id: string) {
      store.setState(({ spaces }) => ({ spaces: spaces.filter((space) => space.id !== id) }))
      void load()
    },

    clear() {
      requests.abort()
      store.setState({ spaces: [], spacesStatus: 'loading' })
    },
  }
}
