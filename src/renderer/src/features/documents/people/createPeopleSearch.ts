import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import {
  findWorkspacePeople,
  type WorkspacePerson,
} from '@renderer/services/loomwell/access/workspacePeople'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'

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
export function createPeopleSearch(
  { session, transport, clock }: Connection,
  isAdministrator: boolean,
) {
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
  const searches = latest()
  let cancelPause = () => {}

  async function search(query: string, offset = 0) {
    const signal = searches(session.signal)
    const begun = { people: [], nextOffset: null, error: '', isSearching: true }
    store.setState({ searched: query, ...begun })
    const read = () =>
      findWorkspacePeople(transport, { query, offset, isAdministrator }).catch(
        (failure: unknown) => {
          const error = formatLoomwellError(failure)
          if (!signal.aborted) store.setState({ error, isSearching: false })
          throw failure
        },
      )
    try {
      const page = await readUntilAnswered(read, signal, clock)
      const { known } = store.getState()
      const found = page.people.map((person) => [person.id, person] as const)
      store.setState({
        ...page,
        error: '',
        isSearching: false,
        known: new Map([...known, ...found]),
      })
    } catch {
      // The state says already what the deployment refuses.
    }
  }

  return {
    store,
    start: () => void search(store.getState().text),
    type(text: string) {
      store.setState({ text })
      cancelPause()
      cancelPause = clock.after(PAUSE_MS, () => {
        if (text !== store.getState().searched) void search(text)
      })
    },
    showNext() {
      const { text, nextOffset } = store.getState()
      if (nextOffset !== null) void search(text, nextOffset)
    },
    retry: () => void search(store.getState().searched),
    stop() {
      cancelPause()
      searches.abort()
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
  const wanted = found.searched.trim().toLowerCase()
  return found.people
    .filter(
      (person) =>
        isOffered(person) &&
        [person.email, person.full_name ?? ''].some((text) => text.toLowerCase().includes(wanted)),
    )
    .slice(0, limit)
}
