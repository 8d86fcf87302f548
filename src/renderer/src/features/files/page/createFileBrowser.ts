import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import { isSameOrDescendantPath, movedPath } from '@shared/knowledge/treePaths'
import {
  checkDocumentAccess,
  type DocumentReaderController,
  isDocumentWindowModifierClick,
  type OpenClick,
  openDocumentInWindowOnModifierClick,
  saveSessionsOf,
} from '@renderer/features/documents'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import { isFinalFailure, readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import type { Connection } from '@renderer/services/session/connection'
import {
  documentFile,
  type OpenFile,
  openFilesOf,
  pathOf,
  type ReadFileOptions,
  withPath,
} from './openFiles'
import type { Selection, StoredSelection } from './selection'

/** For so long, what was open stays while the next file is read. */
const PATIENCE_MS = 150

export type FileBrowserState =
  | { readonly status: 'empty' }
  | {
      readonly status: 'loading'
      readonly path: string
      /** People see by now that they have to wait. */
      readonly isLate: boolean
      /** What was open before, as long as it stays. */
      readonly before: OpenFile | null
    }
  | {
      readonly status: 'error'
      readonly path: string
      readonly error: string
      /** It is read again until the deployment has answered. */
      readonly isAwaited?: boolean
    }
  | { readonly status: 'ready'; readonly file: OpenFile }

interface OpenFileOptions extends ReadFileOptions {
  click?: OpenClick
  /** Nobody goes back to the file that is open now. */
  replace?: boolean
}

interface FileBrowserPorts {
  /** Null while nobody is signed in. */
  connection: Connection | null
  selection: StoredSelection
  openDocumentWindow: DocumentReaderController['openDocumentWindow']
  /** Somebody goes on to another file, and may want to come back. */
  onNext?(left: Selection, next: Selection): void
}

/** The one file that the page shows, and everything that happens to it while it is open. */
export interface FileBrowser {
  readonly store: ReadableStore<FileBrowserState>
  /** Returns a function that ends it, for when the page is left. */
  start(): () => void
  open(path: string, options?: OpenFileOptions): Promise<void>
  /** Opens what was open before, unless it still is. */
  reopen(file: Selection): void
  /** Something is at another path now: the open file, or a folder around it. */
  follow(from: string, to: string): void
}

/** The path that the page is about, whether or not it can be shown. */
export function shownPath(state: FileBrowserState): string | null {
  if (state.status === 'empty') return null
  return state.status === 'ready' ? pathOf(state.file) : state.path
}

export function createFileBrowser({
  connection,
  selection,
  openDocumentWindow,
  onNext,
}: FileBrowserPorts): FileBrowser {
  const store = createStore<FileBrowserState>()(() => ({ status: 'empty' }))
  const intents = latest()
  const reads = latest()
  const checks = latest()
  /** The open document is being read again behind the screen. */
  let isRefreshing = false
  /** Something happened to the file that a reading under way may not know of. */
  let isOutdated = false
  let objectUrl: string | null = null

  /** The file on screen; its bytes leave the memory with it. */
  function show(state: FileBrowserState) {
    const file = state.status === 'ready' ? state.file : null
    const isKept = state.status === 'loading' && state.before !== null
    const isShown = file && isInSight(file.access) && 'asset' in file.node
    const next = isShown ? file.node.asset.objectUrl : null
    if (objectUrl && objectUrl !== next && !isKept) URL.revokeObjectURL(objectUrl)
    if (!isKept) objectUrl = next
    store.setState(state, true)
  }
  const openFile = () => {
    const state = store.getState()
    return state.status === 'ready' ? state.file : null
  }
  const openDocument = () => {
    const file = openFile()
    return file?.node.kind === 'document' ? { ...file, node: file.node } : null
  }

  async function open(path: string, options: OpenFileOptions = {}) {
    if (!connection) {
      return show({ status: 'error', path, error: 'Log in before opening files.' })
    }
    const { hint, companyWide, click, otherPaths = [], replace = false } = options
    const intent = intents(connection.session.signal)
    if (!companyWide && isDocumentWindowModifierClick(click, openDocumentWindow)) {
      const { provenDocument } = openFilesOf(connection)
      const proven = await provenDocument([path, ...otherPaths], hint).catch(() => null)
      if (intent.aborted) return
      if (proven && openDocumentInWindowOnModifierClick(click, proven, openDocumentWindow)) return
    }
    const stored = companyWide ? { ...hint, companyWide } : hint
    const left = selection.read()
    if (left && left.path !== path && !replace) {
      const documentId = openDocument()?.node.document.id
      onNext?.({ ...left, documentId }, { path, hint: stored ?? {}, otherPaths: [...otherPaths] })
    }
    selection.write(path, stored)
    await load(connection, path, options)
  }

  async function load(reached: Connection, path: string, options: ReadFileOptions) {
    const { session, clock, events } = reached
    const accessChanges = events.accessChanges.countFor(session)
    // Whoever comes back to text that is still to be stored finds it also while the deployment is away.
    const left = options.companyWide ? null : saveSessionsOf(reached).leftAt(path)
    if (left) {
      const accessChange = accessChanges.getState()
      show({ status: 'ready', file: { ...documentFile(left, false), accessChange } })
      return refresh(reached)
    }
    const signal = reads(session.signal)
    isRefreshing = false
    isOutdated = false
    const state = store.getState()
    const before = state.status === 'loading' ? state.before : openFile()
    show({ status: 'loading', path, isLate: false, before })
    const cancelWait = clock.after(PATIENCE_MS, () => {
      if (!signal.aborted) show({ status: 'loading', path, isLate: true, before: null })
    })
    const read = async () => {
      try {
        return await openFilesOf(reached).read(path, options, signal)
      } catch (failure) {
        cancelWait()
        const isAwaited = !isFinalFailure(failure)
        if (!signal.aborted)
          show({ status: 'error', path, error: failureMessage(failure), isAwaited })
        throw failure
      }
    }
    const file = await readUntilAnswered(read, signal, clock).catch(() => null)
    cancelWait()
    if (!file || signal.aborted) return
    noteSelected(path, file)
    const accessChange = accessChanges.getState()
    show({ status: 'ready', file: { ...file, accessChange } })
    // Its text may still wait for a check that another change has overtaken.
    events.dispatchDocumentAccessCheck({ path: pathOf(file), accessChange, status: 'allowed' })
    if (isOutdated) void refresh(reached)
  }

  function reopen({ path, hint: { companyWide, ...hint }, ...rest }: Selection) {
    if (path === shownPath(store.getState())) return
    void open(path, { ...rest, hint, companyWide, replace: true })
  }

  function restore() {
    const stored = selection.read()
    if (connection && stored) reopen(stored)
  }

  /** Brings the open document up to date. Its view stays, with everything that is being written there. */
  async function refresh(reached: Connection) {
    const { session, clock } = reached
    const file = openDocument()
    if (file?.access !== 'allowed') return
    const signal = reads(session.signal)
    isRefreshing = true
    isOutdated = false
    try {
      const { readAgain } = openFilesOf(reached)
      const fresh = await readUntilAnswered(() => readAgain(file, signal), signal, clock)
      showAgain(file, fresh)
    } catch (failure) {
      if (signal.aborted) return
      show({ status: 'error', path: pathOf(file), error: failureMessage(failure) })
    }
    isRefreshing = false
  }

  /** Without a path, anything may have changed. */
  function noteChange(reached: Connection, path?: string) {
    const shown = shownPath(store.getState())
    if (!shown || (path !== undefined && !isSameOrDescendantPath(shown, path))) return
    isOutdated = true
    void refresh(reached)
  }

  /** It may have been found elsewhere than where it was looked for first. */
  function noteSelected(path: string, file: OpenFile) {
    if (pathOf(file) !== path) selection.write(pathOf(file), selection.read()?.hint)
  }

  function showAgain(before: OpenFile, fresh: OpenFile) {
    noteSelected(pathOf(before), fresh)
    show({ status: 'ready', file: fresh })
  }

  /** Nothing is stored on a right that may be gone, nor shown for long. */
  async function checkAccess(reached: Connection, accessChange: number, life: AbortSignal) {
    const { session, clock } = reached
    const file = openFile()
    if (!file) {
      reads.abort()
      show({ status: 'empty' })
      return restore()
    }
    const path = pathOf(file)
    reads.abort()
    isRefreshing = false
    show({ status: 'ready', file: { ...file, access: 'pending', accessChange } })

    // What was written in a document waits for the answer, also when the page is left or shows another one.
    const isDocument = file.node.kind === 'document'
    const signal = isDocument ? session.signal : checks(session.signal, life)
    /** The file, unless something else was opened meanwhile. */
    const waitingFile = () => {
      const shown = openFile()
      const isWaiting = shown?.access === 'pending' || shown?.access === 'hidden'
      return !life.aborted && isWaiting && shown.accessChange === accessChange ? shown : null
    }
    const showAccess = (access: OpenFile['access']) => {
      const waiting = waitingFile()
      if (waiting) show({ status: 'ready', file: { ...waiting, access } })
    }
    const { readAgain } = openFilesOf(reached)
    await checkDocumentAccess(reached, {
      path,
      accessChange,
      signal,
      read: () => readUntilAnswered(() => readAgain(file, signal), signal, clock),
      pathOf,
      onHidden: () => showAccess('hidden'),
      onAllowed(fresh) {
        if (waitingFile()) showAgain(file, { ...fresh, accessChange })
        if (isOutdated) void refresh(reached)
      },
      onDenied: () => showAccess('denied'),
    })
  }

  function listen(reached: Connection, life: AbortSignal) {
    const { events, session } = reached
    const accessChanges = events.accessChanges.countFor(session)
    let verified = accessChanges.getState()
    return [
      accessChanges.subscribe((count) => {
        if (count <= verified) return
        verified = count
        void checkAccess(reached, count, life)
      }),
      events.onKnowledgeEvent(({ path, event_type, payload }) => {
        // A change of access is heard of as such.
        const isKnown =
          payload.origin === CLIENT_ID || event_type === 'knowledge.permission_changed'
        if (!isKnown) noteChange(reached, path)
      }),
      events.onKnowledgeGap(() => noteChange(reached)),
      events.onDocumentStored((stored) => {
        const file = openDocument()
        if (!file || pathOf(file) !== stored.path) return
        const document = { ...file.node.document, ...stored }
        show({ status: 'ready', file: { ...file, node: { kind: 'document', document } } })
        // What is being read may be the text from before.
        if (isRefreshing) void refresh(reached)
      }),
    ]
  }

  return {
    store,
    open,
    reopen,
    start() {
      const life = new AbortController()
      const ends = connection ? listen(connection, life.signal) : []
      restore()
      return () => {
        life.abort()
        intents.abort()
        reads.abort()
        ends.forEach((end) => end())
        show({ status: 'empty' })
      }
    },
    follow(from, to) {
      const state = store.getState()
      const path = movedPath(shownPath(state) ?? '', from, to)
      if (!path || !connection) return
      selection.write(path, selection.read()?.hint)
      if (state.status !== 'ready') return restore()
      show({ status: 'ready', file: withPath(state.file, path) })
      void refresh(connection)
    },
  }
}
