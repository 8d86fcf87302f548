import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { ChatThreadKey } from '@renderer/features/chat/threads/chatThread'

/** What the panel beside the page shows. */
export interface DocumentReaderState {
  readonly status: 'closed' | 'ready'
  /** The knowledge path of what is shown. */
  readonly path: string | null
  readonly title?: string
  readonly companyWide?: true
}

export const closedDocumentReaderState: DocumentReaderState = {
  status: 'closed',
  path: null,
}

/** What people call the document on screen. */
export const documentName = ({ path, title }: DocumentReaderState): string =>
  title ?? path?.slice(path.lastIndexOf('/') + 1) ?? ''

/** The click that asks for a document; with Ctrl or Cmd held it opens a window of its own. */
export type OpenClick = Pick<MouseEvent, 'metaKey' | 'ctrlKey' | 'preventDefault'>

/** What a caller knows of a path already. */
export interface ReaderEntityHint {
  type?: 'directory' | 'folder' | 'document' | 'file_asset'
  contentType?: string | null
  accessSource?: 'ordinary' | 'company_wide'
}

export interface OpenOptions {
  title?: string
  hint?: ReaderEntityHint
  event?: OpenClick
  companyWide?: boolean
}

export interface DocumentReaderSnapshot {
  readonly documentReader: DocumentReaderState
  readonly documentReadersByChatKey: ReadonlyMap<ChatThreadKey, DocumentReaderState>
}

/** Opens documents, folders and files beside the page; failures show there. Each chat keeps its own. */
export interface DocumentReaderController {
  readonly store: ReadableStore<DocumentReaderSnapshot>

  openLoomwellPath(path: string, options?: OpenOptions): void
  resetDocumentReader(): void

  switchDocumentReaderToChat(key: ChatThreadKey): void
  updateStoredDocumentReader(key: ChatThreadKey, state: DocumentReaderState): void
  deleteStoredDocumentReader(key: ChatThreadKey): void
  snapshotDocumentReaders(): DocumentReaderSnapshot
  /** Null closes the reader. */
  restoreDocumentReaders(snapshot: DocumentReaderSnapshot | null): void
}
