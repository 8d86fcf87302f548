/*
 * Keeps the state for browsing and installing blueprints over one connection, and offers it as
 * stores with the actions that change them. Opening reads the status first; only a ready status
 * creates the repository that the list and the details are read from. A change of filter starts
 * the list again from its first page, while a selection reads the details separately. An
 * installation receives the loaded details, along with a choice and a record of sent installations
 * that outlive it.
 */
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type {
  BlueprintDetail,
  BlueprintPage,
} from '@renderer/services/loomwell/blueprints/blueprintRecords'
import {
  type BlueprintStatus,
  readBlueprintStatus,
} from '@renderer/services/loomwell/blueprints/blueprintStatus'
import {
  type BlueprintRepository,
  createBlueprintRepository,
} from '@renderer/services/loomwell/blueprints/blueprintsClient'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { createReading, type Reading } from '../createReading'
import { type InstallChoice, NO_CHOICE } from '../installation/choice'
import {
  createInstallation,
  type Installation,
  type SentInstallation,
} from '../installation/createInstallation'

const TYPING_PAUSE_MS = 250

interface LibraryState {
  /** The slug of a category; null for all blueprints. */
  readonly category: string | null
  readonly query: string
  /** The slug of the blueprint whose details are shown. */
  readonly selected: string | null
  /** Its details were read again because the repository has another edition. */
  readonly hasChanged: boolean
  readonly installation: Installation | null
}

const BEGINNING: LibraryState = {
  category: null,
  query: '',
  selected: null,
  hasChanged: false,
  installation: null,
}

/** What was found, and for which filter. */
interface FoundBlueprints extends BlueprintPage {
  readonly filter: string
}

/**
 * Two filters are the same when these strings are equal. No category and the query " an " give
 * [null,"an"], just as "an" does, so outer spaces make no difference.
 */
export const filterOf = ({ category, query }: Pick<LibraryState, 'category' | 'query'>): string =>
  JSON.stringify([category, query.trim()])

/** Only then can the repository be browsed. */
export const isReady = ({ state }: BlueprintStatus): boolean =>
  state === 'available' || state === 'browse_only'

/** Nothing is installed whose files cannot be seen first. */
export const isInstallable = ({ state, showsFiles }: BlueprintStatus): boolean =>
  state === 'available' && showsFiles

export interface BlueprintLibrary {
  readonly store: ReadableStore<LibraryState>
  readonly status: Reading<BlueprintStatus>
  readonly found: Reading<FoundBlueprints>
  readonly details: Reading<BlueprintDetail>
  open(): void
  /** The next visit begins anew, unless an installation still runs, or somebody comes back to it. */
  close(comesBack: boolean): void
  readStatus(): Promise<void>
  search(query: string): void
  showCategory(category: string | null): void
  loadMore(): void
  /** Repeats the last read of the list, which has failed. */
  retryList(): void
  select(slug: string): void
  retryDetails(): void
  beginInstallation(): void
  leaveInstallation(): void
}

export function createLibrary(connection: Connection): BlueprintLibrary {
  const { clock, transport } = connection
  const store = createStore<LibraryState>()(() => BEGINNING)
  // Shared by successive installations: beginInstallation resets only leftOut, so the other
  // choices carry over to the next one.
  const choice = createStore<InstallChoice>()(() => NO_CHOICE)
  const status = createReading<BlueprintStatus>(connection)
  const found = createReading<FoundBlueprints>(connection)
  const details = createReading<BlueprintDetail>(connection)
  // Handed to each installation and kept as long as the library, so it survives leaveInstallation
  // and close.
  const unsettled = new Map<string, SentInstallation>()
  // Null until a status was ready for the first time, and until then lists and details are not
  // read. Closing does not reset it.
  let repository: BlueprintRepository | null = null
  /** Where the page begins that was asked for last; null for the first. */
  let cursor: string | null = null

  function readList(pauseMs = 0) {
    if (!repository) return
    const { list } = repository
    void found.read(async (signal) => {
      if (pauseMs > 0) await sleep(clock, pauseMs, signal)
      // Taken after the pause, so the request uses the filter as it stands once the typing has
      // stopped.
      const { category, query } = store.getState()
      const filter = filterOf({ category, query })
      // A null cursor starts from an empty list; otherwise the page is appended. With a and b
      // loaded and a page of b and c, the result is a, b, c, so no slug already shown appears
      // twice.
      const before = cursor === null ? [] : (found.store.getState().data?.items ?? [])
      const known = new Set(before.map(({ slug }) => slug))
      const request = { category: category ?? undefined, query: query.trim(), cursor }
      const page = await list(request, signal)
      const items = [...before, ...page.items.filter(({ slug }) => !known.has(slug))]
      return { ...page, items, filter }
    })
  }
  function filter(change: Partial<LibraryState>, pauseMs?: number) {
    // Must precede the read: with the old cursor, results for the new filter would be appended to
    // the items of the old one.
    cursor = null
    store.setState(change)
    readList(pauseMs)
  }

  function readDetails() {
    const { selected } = store.getState()
    // Held in a constant, as is the selection, so a later change cannot alter which blueprint this
    // read asks for.
    const reached = repository
    if (selected !== null && reached)
      void details.read((signal) => reached.detail(selected, signal))
  }

  async function readStatus() {
    status.forget()
    await status.read((signal) => readBlueprintStatus(transport, clock, signal))
    const { data } = status.store.getState()
    if (!data || !isReady(data)) return
    repository = createBlueprintRepository(transport, clock, data.version)
    readList()
  }

  function leaveInstallation() {
    store.getState().installation?.end()
    store.setState({ installation: null })
  }

  // Called by an installation through onChanged. The selection stays, so the same blueprint's
  // details are read again and shown with the notice that it changed.
  function showOtherEdition() {
    leaveInstallation()
    store.setState({ hasChanged: true })
    details.forget()
    readDetails()
  }

  return {
    store,
    status,
    found,
    details,
    readStatus,
    leaveInstallation,
    open: () => void readStatus(),
    // An installation that is saving, or one that somebody comes back to, keeps the selection, the
    // filter and the details; only the status and the list are dropped, and open reads them again.
    // In every other case the state returns to BEGINNING, even with comesBack true if there is no
    // installation.
    close(comesBack) {
      const isRunning = store.getState().installation?.installing.store.getState().isSaving
      if (!comesBack && !isRunning) leaveInstallation()
      cursor = null
      status.forget()
      found.forget()
      if (store.getState().installation) return
      store.setState(BEGINNING)
      details.forget()
    },
    search: (query) => filter({ query }, TYPING_PAUSE_MS),
    showCategory: (category) => filter({ category }),
    loadMore() {
      // Null after the last page, and then nothing is read.
      cursor = found.store.getState().data?.next_cursor ?? null
      if (cursor !== null) readList()
    },
    // The cursor still stands where the failed read began, so a failed second page is asked for
    // again and appended to the first.
    retryList: () => readList(),
    select(slug) {
      // Selecting the same blueprint again does not discard its details; they are merely read
      // anew.
      if (slug !== store.getState().selected) details.forget()
      store.setState({ selected: slug, hasChanged: false })
      readDetails()
    },
    retryDetails: readDetails,
    beginInstallation() {
      const { data: detail, isLoading } = details.store.getState()
      const { data: now } = status.store.getState()
      if (!repository || !detail || isLoading || !now || !isInstallable(now)) return
      choice.setState({ leftOut: [] })
      const installation = createInstallation({
        connection,
        repository,
        detail,
        choice,
        unsettled,
        onChanged: showOtherEdition,
      })
      store.setState({ installation, hasChanged: false })
      void installation.readLocations()
    },
  }
}

/** The one of this window: whoever closes it during an installation finds that again. */
export const libraryOf = onePerConnection(createLibrary)
