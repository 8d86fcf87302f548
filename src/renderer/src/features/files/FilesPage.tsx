import { useCallback, useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { movedPath } from '@shared/knowledge/treePaths'
import {
  createDocumentReader,
  DocumentReaderProvider,
  useDocumentReader,
} from '@renderer/features/documents'
import { DocumentReader } from '@renderer/features/reader'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { createWorkspaceStatus } from '@renderer/services/workspaceStatus'
import { ClassifyFolderDialog } from './classification/ClassifyFolderDialog'
import './FilesPage.css'
import { CreateSpaceDialog } from './spaces/CreateSpaceDialog'
import { SpaceMembersLayer } from './spaces/SpaceMembersLayer'
import { SpaceTools } from './spaces/SpaceTools'
import { FileTree } from './tree/FileTree'

const TREE_ADDITIONS = { ClassifyFolderDialog, CreateSpaceDialog, SpaceTools }

/** A reader of the page's own: what people open here changes nothing beside their chats. */
function useFilesReader(connection: Connection | null) {
  const { openDocumentWindow } = useDocumentReader()
  const [current] = useState(() => createStore<Connection | null>(() => null))
  const reader = useMemo(
    () =>
      createDocumentReader({
        connection: current.getState,
        status: createWorkspaceStatus(),
        activeChatKey: () => null,
        openDocumentWindow,
      }),
    [current, openDocumentWindow],
  )
  useEffect(() => {
    const enter = (next: Connection | null) => {
      current.setState(next, true)
      reader.restoreDocumentReaders(null)
    }
    enter(connection)
    return () => enter(null)
  }, [current, reader, connection])
  return reader
}

/** The team's documents: where they lie, and the one that is open. */
export function FilesPage() {
  const reader = useFilesReader(useConnection())
  const shown = useStore(reader.store, (state) => state.documentReader)

  const follow = useCallback(
    (from: string, to: string) => {
      const path = movedPath(reader.store.getState().documentReader.path ?? '', from, to)
      if (path) void reader.openLoomwellPath(path)
    },
    [reader],
  )

  return (
    <div className="files-page">
      <FileTree
        activePath={shown.path}
        onOpenDocument={(path, hint, event) =>
          void reader.openLoomwellPath(path, {
            hint,
            event,
            companyWide: hint.accessSource === 'company_wide',
          })
        }
        onMoved={follow}
        additions={TREE_ADDITIONS}
      />
      <SpaceMembersLayer />
      <DocumentReaderProvider value={reader}>
        <div className="files-preview">
          {shown.status === 'closed' ? (
            <p className="files-empty">Choose a document to read it here.</p>
          ) : (
            <DocumentReader {...shown} />
          )}
        </div>
      </DocumentReaderProvider>
    </div>
  )
}
