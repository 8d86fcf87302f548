/*
 * Shows a workflow's file as a preview with its YAML source inside. It uses the same live document
 * as a pinned application, so changes to the file reach the store and redraw the tab.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { RawSourceView } from '@renderer/features/documents'
import { WorkflowFilePreview, type WorkflowFileTab } from '@renderer/features/workflowGraph'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { createPinnedDocument } from './createPinnedDocument'

/** A workflow's file in a tab of its own. It follows what happens to the file. */
export function WorkflowFileView({ file }: { file: WorkflowFileTab }) {
  const connection = useConnection()
  return connection && <ConnectedFile key={file.documentId} file={file} connection={connection} />
}

function ConnectedFile({ file, connection }: { file: WorkflowFileTab; connection: Connection }) {
  const { documentId, path } = file
  // The callback does nothing, as there is no pin here to which a newly found id could be written.
  const followed = useMemo(
    () => createPinnedDocument(connection, { documentId, path }, () => {}),
    [connection, documentId, path],
  )
  useStarted(followed)
  const { document, error } = useStore(followed.store)
  // Checked before the missing document: after a failed first read there is none either, and the
  // waiting card would stay.
  if (error) {
    return (
      <p className="reader-failure" role="alert">
        {error}
      </p>
    )
  }
  if (!document) return <WaitingCard>Loading…</WaitingCard>
  // An empty display name also gives way to the path.
  const name = document.displayName || document.path
  return (
    <WorkflowFilePreview document={document} companyWide={false} presentation="tab">
      <RawSourceView contents={document.content} label={`YAML source: ${name}`} />
    </WorkflowFilePreview>
  )
}
