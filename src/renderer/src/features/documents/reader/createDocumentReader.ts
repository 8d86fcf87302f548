import { createStore } from 'zustand/vanilla'
import type { WorkspacePorts } from '@renderer/services/workspacePorts'
import {
  closedDocumentReaderState,
  type DocumentReaderController,
  type DocumentReaderSnapshot,
  type DocumentReaderState,
} from './documentReaderTypes'
import {
  openDocumentInWindowOnModifierClick,
  type DocumentWindowOpener,
} from './documentWindowClick'

interface ReaderPorts extends Pick<WorkspacePorts, 'connection' | 'status'> {
  /** The thread on screen, whose reader this is. */
  activeChatKey(): string | null
  /** Absent where no further window can be opened. */
  openDocumentWindow?: DocumentWindowOpener
}

const CLOSED: DocumentReaderSnapshot = {
  documentReader: closedDocumentReaderState,
  documentReadersByChatKey: new Map(),
}

export function createDocumentReader({
  connection,
  status,
  activeChatKey,
  openDocumentWindow,
}: ReaderPorts): DocumentReaderController {
  const store = createStore(() => CLOSED)

  const updateStoredDocumentReader = (key: string, state: DocumentReaderState) =>
    store.setState(({ documentReadersByChatKey: readers }) => ({
      documentReadersByChatKey: new Map(readers).set(key, state),
    }))

  function show(documentReader: DocumentReaderState) {
    store.setState({ documentReader })
    const key = activeChatKey()
    if (key) updateStoredDocumentReader(key, documentReader)
  }

  return {
    store,
    openLoomwellPath(path, { title, event, companyWide } = {}) {
      if (!connection()) return void status.showError('Log in before opening sources.')
      if (!companyWide && openDocumentInWindowOnModifierClick(event, path, openDocumentWindow))
        return
      show({ status: 'ready', path, title, ...(companyWide && { companyWide }) })
    },
    openDocumentWindow,
    resetDocumentReader: () => show(closedDocumentReaderState),

    switchDocumentReaderToChat: (key) =>
      store.setState(({ documentReadersByChatKey: readers }) => ({
        documentReader: readers.get(key) ?? closedDocumentReaderState,
      })),
    updateStoredDocumentReader,
    deleteStoredDocumentReader: (key) =>
      store.setState(({ documentReadersByChatKey: readers }) => ({
        documentReadersByChatKey: new Map(Array.from(readers).filter(([each]) => each !== key)),
      })),
    snapshotDocumentReaders: store.getState,
    restoreDocumentReaders: (snapshot) => store.setState(snapshot ?? CLOSED),
  }
}
