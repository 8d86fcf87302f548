/*
 * Turns a request for a document, folder, file or link into what the reader panel of the current
 * chat shows. The ways in check what was written and hand candidate paths to open, which chooses
 * between a window and the panel; show then does the reading and writes loading, ready or error
 * states into the reader store. Two cancellation signals guard this path, one for the choice and
 * one for the reading, so that a late answer does not replace something newer. Events of the
 * connection reach open documents through followKnowledge, which begins to listen in
 * restoreDocumentReaders.
 */
import { latest } from '@shared/async/latest'
import { isRfc4122Uuid } from '@shared/ids/uuid'
import {
  folderTitleFromPath,
  looksLikeRenderableDocument,
  type ReaderEntityHint,
  type ReaderEntityKind,
} from '@shared/knowledge/entityKind'
import {
  loomwellDocumentLookupPaths,
  parseLoomwellReferenceTarget,
} from '@shared/knowledge/references'
import { isSafeReaderPath, isUrlLike } from '@shared/knowledge/safePaths'
import { isWebAddress } from '@shared/text/webAddress'
import { formatLoomwellError, isNotFound } from '@renderer/services/loomwell/transport'
import { isFinalFailure, readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { nextOpening } from '@renderer/services/workspace/openingOrder'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import { appendReaderHistoryEntry, type ReaderHistoryEntry } from './backTrail'
import { citedDocumentPath } from './citedDocumentPath'
import {
  closedDocumentReaderState,
  type DocumentReaderController,
  type DocumentReaderState,
  type OpenOptions,
  type ReaderScope,
} from './documentReaderTypes'
import {
  type DocumentWindowOpener,
  isDocumentWindowModifierClick,
  openDocumentInWindowOnModifierClick,
} from './documentWindowClick'
import { followKnowledge } from './followKnowledge'
import { createPrefetchCache } from './prefetchCache'
import { readerContentOf, type ReadDocument } from './readReaderContent'
import { createReaderStore } from './readerStore'
import { showAsset } from './showAsset'

/**
 * The connection and the chat come as functions because both can change while the reader lives; an
 * opening takes the connection once and stays with it to the end.
 */
interface ReaderPorts extends Pick<WorkspacePorts, 'connection' | 'status'> {
  /** The thread on screen, whose reader this is. */
  activeChatKey(): string | null
  /** Absent where no further window can be opened. */
  openDocumentWindow?: DocumentWindowOpener
  /** Shows an address in the person's browser; absent where the page itself is in one. */
  openExternal?(url: string): Promise<void>
}

/** Something that people asked to see, once it is certain that it may be looked up. */
interface Opening {
  /** Where it may be, the likeliest first. */
  paths: readonly string[]
  /**
   * What was asked for as it goes into the state; the reading itself goes by paths.
   */
  target: string
  title?: string
  hint?: ReaderEntityHint
  /** Where it is known without asking. */
  kind?: ReaderEntityKind
  /**
   * Together with a citing conversation it rules out the search for another place when nothing is
   * found.
   */
  documentId?: string
  /** Its folder has been asked already. */
  isFound?: boolean
  wordFailure?(failure: unknown): string
}

/**
 * What open otherwise works out itself: goBackDocumentReader passes a shortened history, and
 * reopen passes the old place in the order of openings.
 */
type Place = Pick<DocumentReaderState, 'history' | 'openedAs'>

/**
 * For folders and files the kind is all that is kept; found is there for documents.
 */
interface Prefetched {
  kind: ReaderEntityKind
  found?: ReadDocument
}

const UNSAFE_SOURCE = 'This citation cannot be opened in Loomwell.'
const UNSAFE_REFERENCE = 'This reference cannot be opened in Loomwell.'
const NOT_FOUND = "We couldn't find that document — it may have moved or been deleted."

/**
 * Links in texts get a plain sentence for a missing target, while the other ways in keep the
 * formatted error.
 */
const wordReferenceFailure = (failure: unknown) =>
  isNotFound(failure) ? NOT_FOUND : formatLoomwellError(failure)

/**
 * Expects a trimmed path. Addresses and bare ids are turned away before any request, because
 * everything after this looks things up by path.
 */
const isOpenablePath = (path: string) =>
  path !== '' && !isUrlLike(path) && !isRfc4122Uuid(path) && isSafeReaderPath(path)

/**
 * Leaves out what is not set, so that { companyWide: false } becomes {}. followKnowledge groups
 * readers by these values, and false and undefined would count as two different scopes there.
 */
const scopeOf = ({
  companyWide,
  citationConversationId,
}: Pick<OpenOptions, keyof ReaderScope>): ReaderScope => ({
  ...(companyWide && { companyWide }),
  ...(citationConversationId && { citationConversationId }),
})

/**
 * Null unless something is really shown, so a step that was still loading or had failed does not
 * become a place to go back to. The scope goes along, and going back reads on the same right.
 */
const historyEntryOf = (state: DocumentReaderState): ReaderHistoryEntry | null =>
  state.status === 'ready' && state.path
    ? {
        path: state.path,
        title: state.title ?? null,
        target: state.target ?? null,
        ...scopeOf(state),
      }
    : null

export function createDocumentReader({
  connection,
  status,
  activeChatKey,
  openDocumentWindow,
  openExternal,
}: ReaderPorts): DocumentReaderController {
  const readers = createReaderStore(activeChatKey)
  const prefetched = createPrefetchCache<Prefetched>(() => connection()?.clock.now() ?? 0)
  /** Whatever is asked for next ends the wait for what was asked for before. */
  const intents = latest()
  const reads = latest()
  // Does nothing until the first restore, which can therefore call it without asking.
  let unfollow = () => {}

  // Both are needed: a Ctrl-click may still be waiting for proof that it names a document, while
  // an earlier reading is still on its way to the panel.
  function giveUpPending() {
    intents.abort()
    reads.abort()
  }

  // A link followed from A, with history [], gives [A]. If a second link is followed while A is
  // still on screen, the trail is again [A], without the first link. An opening from outside the
  // panel starts an empty trail.
  function trailOf({ isFollowed }: OpenOptions): readonly ReaderHistoryEntry[] {
    const current = readers.current()
    const left = historyEntryOf(current)
    if (!isFollowed) return []
    return left ? appendReaderHistoryEntry(current.history ?? [], left) : (current.history ?? [])
  }

  // Returns true because the panel does show something, namely the error. What is pending ends
  // first, or its answer would replace that error.
  function refuse(path: string, error: string, options: OpenOptions): boolean {
    giveUpPending()
    const place = { history: trailOf(options), openedAs: nextOpening() }
    readers.show({ ...place, status: 'error', path, target: path, error })
    return true
  }

  // The defaults are worked out at the call, before any wait, so history and order belong to the
  // moment of the click. True means that the panel takes it on, not that reading has succeeded.
  async function open(
    opening: Opening,
    options: OpenOptions,
    { history = trailOf(options), openedAs = nextOpening() }: Place = {},
  ): Promise<boolean> {
    const reached = connection()
    if (!reached) return false
    const scope = scopeOf(options)
    // A window is given nothing but a path, so an opening on another right than the person's own
    // stays in the panel.
    const isOrdinary = !scope.companyWide && !scope.citationConversationId
    const intent = intents(reached.session.signal)
    const { event } = options
    if (isOrdinary && isDocumentWindowModifierClick(event, openDocumentWindow)) {
      const { provenDocument } = readerContentOf(reached)
      // Without a proven document, as with a folder, the click falls through to the panel despite
      // the held key.
      const path = await provenDocument(opening.paths, opening.hint)
      if (intent.aborted) return false
      if (path && openDocumentInWindowOnModifierClick(event, path, openDocumentWindow)) return false
    }
    void show(reached, opening, { ...scope, history, openedAs })
    return true
  }

  async function show(
    reached: Connection,
    opening: Opening,
    context: ReaderScope & Place,
  ): Promise<void> {
    const { paths, target, title, hint, kind, documentId, isFound } = opening
    const { wordFailure = formatLoomwellError } = opening
    const [path = ''] = paths
    const { companyWide, citationConversationId } = context
    const isOrdinary = !companyWide && !citationConversationId
    // Begins here and not in open, so a click that ends in a window leaves the panel's current
    // reading alone.
    const signal = reads(reached.session.signal)
    const common = { ...context, path, target, title: title ?? folderTitleFromPath(path) }
    const { status: shown } = readers.current()
    // What is on screen stays there until the next one is ready.
    if (shown === 'closed' || shown === 'loading') readers.show({ ...common, status: 'loading' })

    const content = readerContentOf(reached)
    /** Without a network, people see that something is on its way. */
    const whenReached = <T>(read: () => Promise<T>) =>
      readUntilAnswered(
        () =>
          read().catch((failure: unknown) => {
            // Replaces even a finished document once an attempt fails for want of an answer; a
            // reading that has been overtaken must not do so.
            if (!signal.aborted && !isFinalFailure(failure))
              readers.show({ ...common, status: 'loading' })
            // Thrown on, because readUntilAnswered decides from the failure whether to try again.
            throw failure
          }),
        signal,
        reached.clock,
      )

    try {
      // Reading ahead happens on the person's own right, so its result is not used for a
      // company-wide or cited opening.
      const ahead = isOrdinary ? await prefetched.take(path) : null
      const resolved = ahead?.kind ?? kind ?? (await content.kindOf(path, hint, companyWide))
      // Lands in the catch below, which returns quietly for an aborted signal.
      signal.throwIfAborted()
      if (resolved === 'folder') return readers.show({ ...common, status: 'ready', view: 'folder' })
      if (resolved !== 'document') {
        const asset = await whenReached(() => content.readAsset(path, context))
        // Spread after common, so a file carries the name from its path even if the request
        // brought another title.
        const file = {
          ...showAsset(resolved, path, asset),
          title: folderTitleFromPath(path),
          accessSource: asset.accessSource ?? hint?.accessSource,
        }
        return readers.show({ ...common, ...file, status: 'ready', view: 'asset' })
      }
      const found =
        ahead?.found ?? (await whenReached(() => content.readDocument(paths, context, documentId)))
      signal.throwIfAborted()
      // An empty title counts as none here: the requested title comes first, then the document's
      // own, then the one made from the path.
      const name = title || found.document.title || common.title
      readers.show({ ...common, ...found, title: name, status: 'ready' })
    } catch (failure) {
      if (signal.aborted) return
      // A link may name a folder, or a file, as well; what is cited by its id is that document or none.
      const isElsewhere = isNotFound(failure) && !isFound && !(documentId && citationConversationId)
      // The node found brings its own paths, and isFound stops the next round from searching
      // again, so a second miss ends in the error.
      const node = isElsewhere ? await content.findNode(paths, companyWide) : null
      if (signal.aborted) return
      if (node)
        return show(reached, { ...node, target, title, wordFailure, isFound: true }, context)
      readers.show({ ...common, status: 'error', error: wordFailure(failure) })
    }
  }

  function openLoomwellPath(
    written: string,
    options: OpenOptions = {},
    place?: Place,
  ): Promise<boolean> {
    const path = written.trim()
    if (!isSignedIn('sources')) return Promise.resolve(false)
    if (!isOpenablePath(path)) return Promise.resolve(refuse(path, UNSAFE_SOURCE, options))
    const { title, hint, citationConversationId } = options
    const isCited = citationConversationId && !hint && looksLikeRenderableDocument(path)
    const paths = loomwellDocumentLookupPaths(path)
    // A cited path that looks like a document needs no question about its kind, unless a hint says
    // more.
    const kind = isCited ? 'document' : undefined
    return open({ paths, target: path, title, hint, kind }, options, place)
  }

  // Also tells the person to log in, so callers just return false.
  function isSignedIn(what: string): boolean {
    const isConnected = connection() !== null
    if (!isConnected) status.showError(`Log in before opening ${what}.`)
    return isConnected
  }

  // Resolves to false whether or not it worked, since the panel shows nothing; a failure goes to
  // the status instead.
  async function openExternally(url: string): Promise<boolean> {
    status.clearError()
    try {
      if (openExternal) await openExternal(url)
      else window.open(url, '_blank', 'noopener,noreferrer')
    } catch (failure) {
      status.showError(formatLoomwellError(failure))
    }
    return false
  }

  /** On the rights that the person has now. */
  function reopen() {
    // Taken before closeAll, which wipes the state. No history is passed on, so the trail starts
    // empty, while openedAs keeps its place among what is open.
    const { status: shown, path, title, view, contentType, openedAs, ...scope } = readers.current()
    readers.closeAll()
    if (shown !== 'ready' || !path) return
    const type = view === 'asset' ? 'file_asset' : (view ?? 'document')
    const hint: ReaderEntityHint = { type, contentType }
    void openLoomwellPath(path, { ...scopeOf(scope), title, hint }, { openedAs })
  }

  const followed = followKnowledge({ readers, prefetched, giveUpPending, reopen })

  return {
    store: readers.store,
    openDocumentWindow,
    // Wrapped so that callers outside cannot pass a place.
    openLoomwellPath: (path, options) => openLoomwellPath(path, options),

    openSource(source, options = {}) {
      // Comes before the question of a login, which a web address does not need.
      if (source.url && isWebAddress(source.url)) return openExternally(source.url)
      if (!isSignedIn('sources')) return Promise.resolve(false)
      const path = citedDocumentPath(source)
      if (!path) return Promise.resolve(refuse(source.path, UNSAFE_SOURCE, options))
      const { documentId, title } = source
      const kind = options.citationConversationId ? 'document' : undefined
      const paths = loomwellDocumentLookupPaths(path)
      // An empty title becomes undefined, because show falls back to the path with ??, which would
      // keep an empty string.
      return open({ paths, target: path, title: title || undefined, kind, documentId }, options)
    },

    openWikiTarget(written, { basePath, ...options } = {}) {
      const link = written.trim()
      if (!link) return Promise.resolve(false)
      if (isWebAddress(link)) return openExternally(link)
      const reference = parseLoomwellReferenceTarget(link, basePath)
      if (!reference) return Promise.resolve(refuse(link, UNSAFE_REFERENCE, options))
      if (!isSignedIn('references')) return Promise.resolve(false)
      const { lookupPaths: paths, path, target } = reference
      const isCited = options.citationConversationId && looksLikeRenderableDocument(path)
      const kind = isCited ? 'document' : undefined
      return open({ paths, target, kind, wordFailure: wordReferenceFailure }, options)
    },

    // Gives up silently where a click would show a message, as nobody has asked to open anything
    // yet.
    async prefetchLoomwellPath(written, hint) {
      const path = written.trim()
      const reached = connection()
      if (!reached || !isOpenablePath(path)) return
      const { kindOf, readDocument } = readerContentOf(reached)
      await prefetched.load(path, async () => {
        const kind = await kindOf(path, hint)
        if (kind !== 'document') return { kind }
        return { kind, found: await readDocument(loomwellDocumentLookupPaths(path), {}) }
      })
    },

    goBackDocumentReader() {
      const history = readers.current().history ?? []
      const last = history.at(-1)
      if (!last) return
      const options = { title: last.title ?? undefined, ...scopeOf(last) }
      // With history [A, B] this opens B and leaves [A]. The current document and its trail stay
      // until B is ready.
      void openLoomwellPath(last.path, options, { history: history.slice(0, -1) })
    },

    resetDocumentReader() {
      giveUpPending()
      readers.show(closedDocumentReaderState)
    },
    refreshOpenDocumentPath: (path) => followed.refresh(connection(), path),

    switchDocumentReaderToChat(key) {
      giveUpPending()
      readers.showChat(key)
    },
    updateStoredDocumentReader: readers.keep,
    deleteStoredDocumentReader: readers.forget,
    snapshotDocumentReaders: readers.store.getState,
    // The readers must be restored before following starts, because follow may check access at
    // once and looks at what is on screen. The old listeners end first, or events would be handled
    // twice. Following is tied to the connection of this moment.
    restoreDocumentReaders(snapshot) {
      giveUpPending()
      prefetched.clear()
      readers.restore(snapshot)
      unfollow()
      unfollow = followed.follow(connection())
    },
  }
}
