import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { lastSegment } from '@shared/text/pathSegments'
import type { CitationSource } from '@renderer/features/markdown'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { ReaderHistoryEntry } from './backTrail'
import type { DocumentWindowOpener, OpenClick } from './documentWindowClick'

/** On whose right something is read; the person's own unless it says otherwise. */
export interface ReaderScope {
  readonly companyWide?: true
  /** The conversation whose answer cites the document. */
  readonly citationConversationId?: string
}

/** What the panel beside the page shows. */
export interface DocumentReaderState extends ReaderScope {
  readonly status: 'closed' | 'loading' | 'ready' | 'error'
  /** Absent for a document. */
  readonly view?: 'folder' | 'asset'
  /** The knowledge path of what is shown. */
  readonly path: string | null
  /** The link that led there, with the heading that it names. */
  readonly target?: string
  readonly title?: string
  readonly document?: LoomwellDocument
  /** Why it cannot be shown. */
  readonly error?: string
  /** Where going back leads, the oldest first. */
  readonly history?: readonly ReaderHistoryEntry[]
  /** The bytes of a file, for as long as a reader shows it. */
  readonly objectUrl?: string
  /** Where the browser's viewer finds them under the name of the file. */
  readonly viewerUrl?: string
  readonly contentType?: string
  /** "company_wide" when only the search of the whole company shows the file. */
  readonly accessSource?: string
  /** The change of the person's access after which the document is still to be verified. */
  readonly accessCheck?: number
  /** When it was asked for, among all that opens beside the page. */
  readonly openedAs?: number
}

export const closedDocumentReaderState: DocumentReaderState = {
  status: 'closed',
  path: null,
}

/** What a document is called everywhere: by its own title, whatever the link that led there says. */
export const documentName = ({
  document,
  path,
  title,
}: Pick<DocumentReaderState, 'document' | 'path' | 'title'>): string =>
  document?.title || title || (lastSegment(path ?? '') ?? '')

export interface OpenOptions {
  title?: string
  hint?: ReaderEntityHint
  event?: OpenClick
  companyWide?: boolean
  citationConversationId?: string
  /** Followed inside the panel, from where people can go back. */
  isFollowed?: boolean
}

export interface DocumentReaderSnapshot {
  readonly documentReader: DocumentReaderState
  readonly documentReadersByChatKey: ReadonlyMap<string, DocumentReaderState>
}

/** Opens documents, folders and files beside the page; failures show there. Each chat keeps its own. */
export interface DocumentReaderController {
  readonly store: ReadableStore<DocumentReaderSnapshot>

  /** Resolves as soon as it is certain whether the panel shows it; a click may ask for a window instead. */
  openLoomwellPath(path: string, options?: OpenOptions): Promise<boolean>
  /** What an answer or a document cites. An external address opens in the browser. */
  openSource(source: CitationSource, options?: OpenOptions): Promise<boolean>
  /** A link written in a text, relative to the document that holds it. */
  openWikiTarget(target: string, options?: OpenOptions & { basePath?: string }): Promise<boolean>
  /** Reads ahead what a click is about to open. */
  prefetchLoomwellPath(path: string, hint?: ReaderEntityHint): Promise<void>
  goBackDocumentReader(): void
  resetDocumentReader(): void
  /** Reads a document again wherever it is open. */
  refreshOpenDocumentPath(path: string): void
  /** Absent where no further window can be opened. */
  openDocumentWindow?: DocumentWindowOpener

  switchDocumentReaderToChat(key: string): void
  updateStoredDocumentReader(key: string, state: DocumentReaderState): void
  deleteStoredDocumentReader(key: string): void
  snapshotDocumentReaders(): DocumentReaderSnapshot
  /** Null closes the reader. */
  restoreDocumentReaders(snapshot: DocumentReaderSnapshot | null): void
}
