/*
 * Connects the palette dialog with the rest of the program and keeps what must outlast a single
 * opening. The file index is created here and handed down, so closing the dialog does not discard
 * it. A document chosen in the dialog comes back through `openDocument`, which may record it as
 * recent and then passes it to the reader. What the reader holds flows back through an effect that
 * names the recent entry.
 */
import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import {
  type DocumentReaderController,
  documentName,
  nameRecentDocument,
  type OpenClick,
  recordRecentDocument,
  useDocumentReader,
  useFilesSearch,
} from '@renderer/features/documents'
import { useStarted } from '@renderer/kit/lib/useStarted'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { AddDeploymentModal } from '../sidebar/deployments/AddDeploymentModal'
import { PaletteDialog } from './PaletteDialog'
import type { PaletteDocument } from './paletteRows'
import {
  createKnowledgeFileIndex,
  type KnowledgeFileIndexController,
} from './sources/knowledgeFileIndex'
import type { CommandActionProps } from './useCommandActions'

export interface CommandPaletteProps extends Omit<CommandActionProps, 'onAddDeployment'> {
  connection: Connection
  isOpen: boolean
  onClose(): void
  openLoomwellPath: DocumentReaderController['openLoomwellPath']
  /** The window has no place for anything else. */
  onlyDocuments: boolean
}

/**
 * Finds and runs anything from one search field. It stays mounted while it is closed, so that it knows the
 * files already when it is opened again.
 */
export function CommandPalette({
  connection,
  isOpen,
  onClose,
  openLoomwellPath,
  onlyDocuments,
  ...commands
}: CommandPaletteProps) {
  const { bridge } = usePlatform()
  const { filesCompanyWideSearch, filesPreferenceScopeKey: filesScopeKey } = useFilesSearch()
  // Held here and not in the dialog, because the dialog calls `onClose` before it performs an
  // action and is unmounted by that. The modal has to survive it.
  const [isAddingDeployment, setIsAddingDeployment] = useState(false)
  const onAddDeployment = bridge && (() => setIsAddingDeployment(true))
  const fileIndex = useKnowledgeFileIndex(connection, filesCompanyWideSearch, isOpen)

  const { documentReader } = useStore(useDocumentReader().store)
  useEffect(() => {
    const { document } = documentReader
    // Runs again whenever the reader's state changes, so a name that becomes known after opening
    // still reaches the recent entry.
    if (document) nameRecentDocument(filesScopeKey, document.path, documentName(documentReader))
  }, [filesScopeKey, documentReader])

  function openDocument({ path, title, hint }: PaletteDocument, event?: OpenClick) {
    // Documents marked as company-wide stay out of the recent ones. One without a hint, or with an
    // unknown source, is recorded.
    if (hint?.accessSource !== 'company_wide') recordRecentDocument(filesScopeKey, path, title)
    openLoomwellPath(path, {
      title,
      hint,
      event,
      companyWide: filesCompanyWideSearch,
    })
  }

  return (
    <>
      {isOpen && (
        <PaletteDialog
          connection={connection}
          fileIndex={fileIndex}
          filesScopeKey={filesScopeKey}
          filesCompanyWideSearch={filesCompanyWideSearch}
          onlyDocuments={onlyDocuments}
          commands={{ ...commands, onAddDeployment }}
          onOpenDocument={openDocument}
          onClose={onClose}
        />
      )}
      {isAddingDeployment && <AddDeploymentModal onClose={() => setIsAddingDeployment(false)} />}
    </>
  )
}

/** Keeps the names of all files, and reads them anew when somebody looks for one after a change. */
function useKnowledgeFileIndex(
  connection: Connection,
  companyWide: boolean,
  isOpen: boolean,
): KnowledgeFileIndexController {
  const { clock } = usePlatform()
  // The same index is kept across renders. Another connection, scope or clock gives a new one,
  // since names read under the old ones may not apply.
  const index = useMemo(
    () => createKnowledgeFileIndex(connection, companyWide, clock),
    [connection, companyWide, clock],
  )
  useStarted(index)
  // The index itself is started for as long as the component is mounted, its `reading` only while
  // the palette is open.
  useStarted(isOpen ? index.reading : null)
  return index
}
