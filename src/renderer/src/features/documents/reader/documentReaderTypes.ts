import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { DocumentWindowOpener, OpenClick } from './documentWindowClick'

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

export interface OpenOptions {
  title?: string
  hint?: ReaderEntityHint
  event?: OpenClick
  companyWide?: boolean
}

export interface DocumentReaderSnapshot {
  readonly documentReader: DocumentReaderState
  readonly documentReadersByChatKey: ReadonlyMap<string, DocumentReaderState>
}

/** Opens documents, folders and files beside the page; failures show there. Each chat keeps its own. */
export interface DocumentReaderController {
  readonly store: ReadableStore<DocumentReaderSnapshot>

  openLoomwellPath(path: string, options?: OpenOptions): void
  resetDocumentReader(): void
  /** Absent where no further window can be opened. */
  openDocumentWindow?: DocumentWindowOpener

  switchDocumentReaderToChat(key: string): void
  updateStoredDocumentReader(key: string, state: DocumentReaderState): void
  deleteStoredDocumentReader(key: string): void
  snapshotDocumentReaders(): DocumentReaderSnapshot
  /** Null closes the reader. */
  restoreDocumentReaders(snapshot: DocumentReaderSnapshot | null): void
}
