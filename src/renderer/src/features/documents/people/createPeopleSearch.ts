import { createStore } from 'zustand/vanilla'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import {
  findWorkspacePeople,
  type WorkspacePerson,
} from '@renderer/services/loomwell/access/workspacePeople'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { createResource } from '@renderer/services/reading/useResource'

const PAUSE_MS = 250

export interface PeopleSearchState {
  /** What the field holds. */
  readonly text: string
  /** What the people were searched with. */
  readonly searched: string
  readonly isSearching: boolean
  /** One page of them. */
  readonly people: readonly WorkspacePerson[]
  /** The deployment searches its directory; else these are all accounts. */
  readonly isSearched: boolean
  readonly nextOffset: number | null
  readonly error: string
  /** Everybody found so far, by whom lists can name their people. */
  readonly known: ReadonlyMap<string, WorkspacePerson>
}

/** Searches the people of the workspace while somebody types. Only the newest search counts. */
export function createPeopleSearch(connection: Connection, isAdministrator: boolean) {
  const store = createStore<PeopleSearchState>()(() => ({
    text: '',
    searched: '',
    isSearching: false,
    people: [],
    isSearched: false,
    nextOffset: null,
    error: '',
    known: new Map(),
  }))
  let cancelPause = () => {}
  let stopSearch = () => {}

  function search(query: string, offset = 0) {
    stopSearch()
    store.setState({
      searched: query,
      people: [],
      nextOffset: null,
      isSearching: true,
      error: '',
    })
    const found = createResource(connection, {
      load: () => findWorkspacePeople(connection.transport, { query, offset, isAdministrator }),
      isFixed: true,
    })
    found.store.subscribe(({ data, error, loading }) => {
      store.setState({
        ...data,
        error: error ? formatLoomwellError(error) : '',
        isSearching: loading,
      })
      const people = data?.people.map((person) => [person.id, person] as const)
      if (people) store.setState(({ known }) => ({ known: new Map([...known, ...people]) }))
    })
    stopSearch = found.start()
  }

  return {
    store,
    start: () => search(store.getState().text),
    type(text: string) {
      store.setState({ text })
      cancelPause()
      cancelPause = connection.clock.after(PAUSE_MS, () => {
        if (text !== store.getState().searched) search(text)
      })
    },
    showNext() {
      const { text, nextOffset } = store.getState()
      if (nextOffset !== null) search(text, nextOffset)
    },
    retry: () => search(store.getState().searched),
    stop() {
      cancelPause()
      stopSearch()
    },
  }
}

export type PeopleSearch = ReturnType<typeof createPeopleSearch>

/** Whether a search is still to come or under way. */
export const isWaiting = ({ text, searched, isSearching }: PeopleSearchState) =>
  isSearching || text !== searched

/** The first people whose name or address contains what was searched; nobody before the answer. */
export function matchingPeople(
  found: PeopleSearchState,
  limit: number,
  isOffered: (person: WorkspacePerson) => boolean,
): WorkspacePerson[] {
  if (isWaiting(found)) return []
  const isWanted = textFinder(found.searched)
  return found.people
    .filter((person) => isOffered(person) && [person.email, person.full_name ?? ''].some(isWanted))
    .slice(0, limit)
}
