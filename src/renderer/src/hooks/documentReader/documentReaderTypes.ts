import type { StoreApi } from 'zustand/vanilla'
import type { CitationSource } from '@renderer/chat/citationSource'
import type { ChatThreadKey } from '@renderer/chat/threads/chatThread'

/** What the panel beside the page shows. */
export interface DocumentReaderState {
  readonly status: 'closed' | 'loading' | 'ready' | 'error'
  /** The knowledge path of what is shown. */
  readonly path: string | null
  readonly title?: string
  readonly error: string
  readonly companyWide?: true
}

export const closedDocumentReaderState: DocumentReaderState = {
  status: 'closed',
  path: null,
  error: '',
}

/** What a caller knows of a path already. */
export interface ReaderEntityHint {
  type?: 'directory' | 'folder' | 'document' | 'file_asset'
  contentType?: string | null
  accessSource?: 'ordinary' | 'company_wide'
}

/** The click that asks for a document; with Ctrl or Cmd held it opens a window of its own. */
export type OpenClick = Pick<MouseEvent, 'metaKey' | 'ctrlKey' | 'preventDefault'>

export interface OpenOptions {
  title?: string
  hint?: ReaderEntityHint
  /** "push" keeps a way back to what is shown now. */
  navigation?: 'push' | 'reset'
  event?: OpenClick
  companyWide?: boolean
  /** Reads with the rights of this conversation's citations. */
  citationConversationId?: string
}

export interface DocumentReaderSnapshot {
  readonly documentReader: DocumentReaderState
  readonly documentReadersByChatKey: ReadonlyMap<ChatThreadKey, DocumentReaderState>
}

/** Opens documents, folders and files beside the page; failures show there. Each chat keeps its own. */
export interface DocumentReaderController {
  readonly store: Pick<StoreApi<DocumentReaderSnapshot>, 'getState' | 'subscribe'>

  openLoomwellPath(path: string, options?: OpenOptions): Promise<void>
  /** Warms up what the pointer rests on. */
  prefetchLoomwellPath(path: string, hint?: ReaderEntityHint): Promise<void>
  openSource(source: CitationSource, options?: OpenOptions): Promise<void>
  /** `basePath` is the document that holds the link. */
  openWikiTarget(target: string, options?: OpenOptions & { basePath?: string }): Promise<void>
  goBackDocumentReader(): void
  resetDocumentReader(): void

  switchDocumentReaderToChat(key: ChatThreadKey, fallback?: DocumentReaderState): void
  updateStoredDocumentReader(key: ChatThreadKey, state: DocumentReaderState): void
  deleteStoredDocumentReader(key: ChatThreadKey): void
  clearStoredDocumentReaders(): void
  snapshotDocumentReaders(): DocumentReaderSnapshot
  /** Null closes the reader. */
  restoreDocumentReaders(snapshot: DocumentReaderSnapshot | null): void
}
