import type { Clock } from '@shared/time/clock'
import type { StoreApi } from 'zustand/vanilla'
import type { KnowledgeFolder, SpacesClient } from '@renderer/services/loomwell/knowledge/spaces'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { createResource, type ResourceState } from '@renderer/services/reading/useResource'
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
  let list = beginList()

  function beginList() {
    const { companyWide, signal } = scope()
    const spaces = createResource(
      { clock, session: { signal } },
      { load: () => client.getKnowledgeFolders(companyWide) },
    )
    spaces.store.subscribe((now, before) => {
      if (now.data !== before.data || now.error !== before.error) showList(now)
    })
    return spaces
  }

  function showList({ data, error }: ResourceState<KnowledgeFolder[]>) {
    // Whom the deployment refuses the list has no Spaces here.
    const spaces = isFinalFailure(error) ? [] : data
    if (spaces) store.setState({ spaces: sortKnowledgeFolders(spaces), spacesStatus: 'known' })
    else if (error) store.setState({ spacesStatus: 'unavailable' })
  }

  /** Changes what is known. An answer from before would take the change back, so it is read again. */
  function change(edit: (spaces: KnowledgeFolder[]) => KnowledgeFolder[]) {
    const { data } = list.store.getState()
    if (data) list.replace(edit(data))
    void list.refresh()
  }

  return {
    load: () => void list.refresh(),

    /** Shows a Space that was made or changed here. */
    show: (space: KnowledgeFolder) =>
      change((spaces) => [...spaces.filter(({ id }) => id !== space.id), space]),

    /** Leaves out a Space that is no more. */
    hide: (id: string) => change((spaces) => spaces.filter((space) => space.id !== id)),

    /** Begins anew on other rights. */
    clear() {
      store.setState({ spaces: [], spacesStatus: 'loading' })
      list = beginList()
    },
  }
}
