import { useEffect } from 'react'
import {
  createDocumentClient,
  type LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import type { Connection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { createSaveSession } from './createSaveSession'
import { type DocumentFormat, markdownText } from './documentFormat'
import type { KeptSaveSession, SaveSession, UnsavedText } from './saveSessionTypes'

/** The documents that a window writes for one person, each by a session of its own. */
export interface SaveSessions {
  /** The same session for everybody who shows the document. */
  of(document: LoomwellDocument, format: DocumentFormat): KeptSaveSession
  /** Keeps a session while a view shows it. Afterwards it stays until all its text is stored. */
  hold(session: KeptSaveSession): () => void
}

/** What could not be written before its person left the deployment; offered when they are back. */
const leftOver = new Map<string, UnsavedText>()

function createSaveSessions({
  session: signIn,
  transport,
  events,
  clock,
}: Connection): SaveSessions {
  const client = createDocumentClient(transport)
  const sessions = new Map<string, KeptSaveSession>()
  const holders = new Map<SaveSession, number>()
  const keyOf = (documentId: string) => `${sessionScopeKey(signIn)}::${documentId}`

  events.onDocumentAccessCheck((check) => {
    for (const session of sessions.values()) session.checkAccess(check)
  })
  const saveAll = () => {
    for (const session of sessions.values()) void session.save()
  }
  globalThis.window?.addEventListener('pagehide', saveAll)
  signIn.signal.addEventListener('abort', () => {
    globalThis.window?.removeEventListener('pagehide', saveAll)
    for (const [id, session] of sessions) {
      const unsaved = session.unsaved()
      if (unsaved) leftOver.set(keyOf(id), unsaved)
    }
  })

  function open(document: LoomwellDocument, format: DocumentFormat): KeptSaveSession {
    const key = keyOf(document.id)
    const unsaved = leftOver.get(key)
    leftOver.delete(key)
    const session = createSaveSession(document, {
      client,
      clock,
      format,
      unsaved,
      signal: signIn.signal,
      onStored: events.dispatchDocumentStored,
    })
    sessions.set(document.id, session)
    return session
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
