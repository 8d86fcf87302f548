import { useEffect } from 'react'
import {
  createDocumentClient,
  type LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import type { Connection } from '@renderer/services/session/connection'
import { createSaveSession } from './createSaveSession'
import { type DocumentFormat, markdownText } from './documentFormat'
import type { KeptSaveSession, SaveSession, SaveSessionState } from './saveSessionTypes'
import { unsavedTextsOf } from './unsavedTexts'

/** The documents that a window writes for one person, each by a session of its own. */
export interface SaveSessions {
  /** The same session for everybody who shows the document. */
  of(document: LoomwellDocument, format: DocumentFormat): KeptSaveSession
  /** Keeps a session while a view shows it. Afterwards it stays until all its text is stored. */
  hold(session: KeptSaveSession): () => void
  /** The document with what was typed in this window, whether or not the deployment has it yet. */
  newest(document: LoomwellDocument, format: DocumentFormat): LoomwellDocument
}

/** Whether the text waits for something other than its next moment. */
const isHeldUp = ({ isDirty, isSaving, saveError, resolve, canEdit, access }: SaveSessionState) =>
  isDirty && !isSaving && (saveError !== '' || resolve !== null || !canEdit || access !== 'allowed')

function createSaveSessions(connection: Connection): SaveSessions {
  const { session: signIn, transport, events, clock } = connection
  const client = createDocumentClient(transport)
  const unsavedTexts = unsavedTextsOf(connection)
  const sessions = new Map<string, KeptSaveSession>()
  const holders = new Map<SaveSession, number>()

  events.onDocumentAccessCheck((check) => {
    for (const session of sessions.values()) session.checkAccess(check)
  })
  function leave() {
    for (const [id, session] of sessions) {
      const unsaved = session.unsaved()
      if (unsaved) unsavedTexts.keep(id, unsaved)
      void session.save()
    }
  }
  globalThis.window?.addEventListener('pagehide', leave)
  signIn.signal.addEventListener('abort', () => {
    globalThis.window?.removeEventListener('pagehide', leave)
    leave()
  })

  function open(document: LoomwellDocument, format: DocumentFormat): KeptSaveSession {
    const { id } = document
    const { signal } = signIn
    const onStored = events.dispatchDocumentStored
    const session = createSaveSession(document, { client, clock, format, signal, onStored })
    sessions.set(id, session)
    void keepUnsaved(id, session)
    return session
  }

  async function keepUnsaved(id: string, session: KeptSaveSession) {
    const before = await unsavedTexts.read(id)
    if (before) session.restore(before)
    let isKept = before !== null
    session.store.subscribe((state) => {
      if (isHeldUp(state)) unsavedTexts.keep(id, session.unsaved())
      else if (isKept && !state.isDirty) unsavedTexts.keep(id, null)
      isKept = isHeldUp(state) || (isKept && state.isDirty)
    })
  }

  async function release(session: SaveSession) {
    const left = (holders.get(session) ?? 1) - 1
    holders.set(session, left)
    const isStored = await session.save()
    if (isStored && holders.get(session) === 0) {
      holders.delete(session)
      sessions.delete(session.documentId)
    }
  }

  return {
    of: (document, format) => sessions.get(document.id) ?? open(document, format),
    hold(session) {
      holders.set(session, (holders.get(session) ?? 0) + 1)
      // Another view may have let it go since this one asked for it.
      sessions.set(session.documentId, session)
      return () => void release(session)
    },
    newest(document, format) {
      const session = sessions.get(document.id)
      if (!session) return document
      const { stored, isDirty } = session.store.getState()
      const content = isDirty ? format.storedText(session.text(), stored.content) : stored.content
      return { ...document, content }
    },
  }
}

const byConnection = new WeakMap<Connection, SaveSessions>()

export function saveSessionsOf(connection: Connection): SaveSessions {
  const sessions = byConnection.get(connection) ?? createSaveSessions(connection)
  byConnection.set(connection, sessions)
  return sessions
}

/** The session that writes this document. It hears of every new record that the view gets. */
export function useSaveSession(
  connection: Connection,
  document: LoomwellDocument,
  format: DocumentFormat = markdownText,
): SaveSession {
  const sessions = saveSessionsOf(connection)
  const session = sessions.of(document, format)
  useEffect(() => sessions.hold(session), [sessions, session])
  useEffect(() => session.receive(document), [session, document])
  return session
}
