/*
 * Builds the handlers with which messages open cited sources, wiki links and changed files, and
 * restore trashed files or earlier versions of a document. Opening goes through the reader and
 * needs no connection here, while both ways of restoring need the history client and throw without
 * one. A restore waits for the server first and only then opens the result in the reader.
 */
import { oneOf } from '@shared/json/checks'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { loomwellPathRootOf, PRIVATE_ROOT, SKILLS_ROOT } from '@shared/knowledge/pathRoots'
import type { MouseEvent } from 'react'
import type { DocumentReaderController, OpenClick } from '@renderer/features/documents'
import type { CitationSource, MarkdownMessageProps } from '@renderer/features/markdown'
import {
  type DocumentVersionRestoreRequest,
  type FileChange,
  RestoreUnavailableError,
} from '@renderer/features/transcript'
import { toast } from '@renderer/kit/toasts/toastStore'
import { createHistoryClient } from '@renderer/services/loomwell/history/historyClient'
import { failureMessage, isConflict, isNotFound } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'

/** How messages open the documents that they name, and bring back what an agent has changed. */
export interface DocumentActions {
  openSource(source: CitationSource, event: OpenClick): void
  markdown: Pick<MarkdownMessageProps, 'onCitationClick' | 'onWikiLinkClick'>
  files: {
    onOpen(change: FileChange, event: MouseEvent): void
    onPrefetch(change: FileChange): void
    onRestore(change: FileChange): Promise<void>
  }
  restoreVersion(request: DocumentVersionRestoreRequest): Promise<void>
}

interface DocumentActionPorts {
  connection: Connection | null
  reader: Pick<
    DocumentReaderController,
    'openSource' | 'openLoomwellPath' | 'openWikiTarget' | 'prefetchLoomwellPath'
  >
  /** The conversation on screen, if it may search the whole organization: it shows what it cites. */
  citingConversationId?(): string | undefined
  /** The document beside which the messages stand: links are relative to it, and people can go back to it. */
  besideDocument?: string
  /** A document is what it was before, and may be on screen. */
  onRestored?(): void
}

const isEntityType = oneOf(['directory', 'folder', 'document', 'file_asset'])

/**
 * An entity type outside the four known ones is left out of the hint instead of being passed on.
 */
const hintOf = ({ type, contentType }: FileChange): ReaderEntityHint => ({
  type: isEntityType(type) ? type : undefined,
  contentType,
})

/**
 * The destination comes first, so a change from `a.md` to `b.md` opens `b.md`. Empty strings are
 * skipped like missing values.
 */
const placeOf = ({ destinationPath, path, filename }: FileChange): string =>
  destinationPath || path || filename

/** Everybody has rights of their own there. */
const isOrdinary = ({ path }: CitationSource): boolean => {
  const root = loomwellPathRootOf(path)
  return root === PRIVATE_ROOT || root === SKILLS_ROOT
}

/**
 * Not found and conflict get words of their own; for other failures the last text is the fallback.
 */
function wordRestoreFailure(failure: unknown): string {
  if (isNotFound(failure)) return 'This item was already restored or removed from trash.'
  if (isConflict(failure)) return 'Restore failed: a file already exists at the original location.'
  return failureMessage(failure, 'Restore failed. Please try again.')
}

export function createDocumentActions({
  connection,
  reader,
  citingConversationId,
  besideDocument,
  onRestored,
}: DocumentActionPorts): DocumentActions {
  // Tested against undefined, so an empty path still counts as a document.
  const isFollowed = besideDocument !== undefined
  const history = connection && createHistoryClient(connection.transport)

  const openSource: DocumentActions['openSource'] = (source, event) => {
    // The conversation is asked for at the click, not when the actions are created, so it is the
    // one on screen by then. Sources under the private and skills roots go without it.
    const citationConversationId = isOrdinary(source) ? undefined : citingConversationId?.()
    void reader.openSource(source, { event, citationConversationId, isFollowed })
  }

  return {
    openSource,
    markdown: {
      onCitationClick: (_index, source, event) => source && openSource(source, event),
      onWikiLinkClick: (target, event) =>
        void reader.openWikiTarget(target, { event, basePath: besideDocument, isFollowed }),
    },

    files: {
      onOpen(change, event) {
        const path = placeOf(change)
        const title = change.filename || path
        void reader.openLoomwellPath(path, { title, hint: hintOf(change), event, isFollowed })
      },
      onPrefetch: (change) => void reader.prefetchLoomwellPath(placeOf(change), hintOf(change)),
      async onRestore(change) {
        const { trashEntryId, filename } = change
        // These two checks stand before the `try`: their errors reach the caller without a toast.
        if (!history) throw new Error('Sign in to restore this file.')
        if (!trashEntryId) throw new Error('This item can no longer be restored.')
        try {
          const { originalPath } = await history.restoreTrashEntry(trashEntryId)
          // Not awaited: the restore counts as done once the server has answered, whatever becomes
          // of opening the file.
          void reader.openLoomwellPath(originalPath, {
            title: filename,
            hint: hintOf(change),
            isFollowed,
          })
        } catch (failure) {
          const message = wordRestoreFailure(failure)
          toast.error(message)
          // The caller still gets a rejection after the toast. Its type tells an entry that is
          // gone, where trying again is pointless, from other failures, which are passed on
          // unchanged.
          throw isNotFound(failure) ? new RestoreUnavailableError(message) : failure
        }
      },
    },

    async restoreVersion({ path, seq, title, documentId, proposalRevision }) {
      if (!history) throw new Error('Sign in to restore this document version.')
      // The expected document and revision go along, so the server can tell when the path holds
      // something else by now. A failure rejects to the caller, and none of the steps below
      // happen.
      await history.restoreDocumentVersion(path, seq, {
        expectedDocumentId: documentId,
        expectedRevision: proposalRevision,
      })
      toast.success(`Restored ${title}.`)
      onRestored?.()
      void reader.openLoomwellPath(path, { title })
    },
  }
}
