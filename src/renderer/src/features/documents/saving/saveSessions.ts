import { withTimeLimit } from '@shared/async/timeLimit'
import { lastSegment } from '@shared/text/pathSegments'
import { useEffect } from 'react'
import {
  createDocumentClient,
  type LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { isDesktopRuntime } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { returns } from '@renderer/services/session/returns'
import { createSaveSession } from './createSaveSession'
import { type DocumentFormat, markdownText } from './documentFormat'
import { formerTextsOf } from './formerTexts'
import type { KeptSaveSession, SaveSession } from './saveSessionTypes'
import { unsavedTextsOf } from './unsavedTexts'

/** The documents that a window writes for one person, each by a session of its own. */
export interface SaveSessions {
  /** The same session for everybody who shows the document. */
  of(document: LoomwellDocument, format: DocumentFormat): KeptSaveSession
  /** Keeps a session while a view shows it. Afterwards it stays until all its text is stored. */
  hold(session: KeptSaveSession): () => void
  /** The document with what was typed in this window, whether or not the deployment has it yet. */
  newest(document: LoomwellDocument, format: DocumentFormat): LoomwellDocument
  /** The document at this path, if a view has left text there that is still to be stored. */
  leftAt(path: string): LoomwellDocument | null
  /** The documents with text of a window that is gone, which nobody has opened since. */
  leftDocuments(): Promise<string[]>
}

/** A program that is killed loses no more than the last words. */
const KEEP_DELAY_MS = 300
/** How long somebody who leaves waits for a deployment that does not answer. */
const LEAVE_LIMIT_MS = 5000
/** Whoever logs out much later than they were told of unsaved text has forgotten it. */
const WARNING_AGE_MS = 60_000

function createSaveSessions(connection: Connection): SaveSessions {
  const { session: signIn, transport, events, clock } = connection
  const client = createDocumentClient(transport)
  const formerTexts = formerTextsOf(transport)
  const unsavedTexts = unsavedTextsOf(connection)
  const sessions = new Map<string, KeptSaveSession>()
  const holders = new Map<SaveSession, number>()
  const accessChanges = events.accessChanges.countFor(signIn)
  /** Up to which change of access a person could see what they have left. */
  const seenUntil = new WeakMap<SaveSession, number>()
  /** The sign-in itself must not hold on to each document that was ever open. */
  const keepers = new WeakMap<SaveSession, { keep(): void; stop(): void }>()

  const stopAccessChecks = events.onDocumentAccessCheck((check) => {
    for (const session of sessions.values()) session.checkAccess(check)
  })
  function saveAll() {
    for (const session of sessions.values()) void session.settle()
  }
  function leave() {
    for (const session of sessions.values()) keepers.get(session)?.keep()
    saveAll()
  }
  /** The program keeps what is not saved; a browser loses it with the tab. */
  function askBeforeClosing(event: Event) {
    if (isDesktopRuntime() || ![...sessions.values()].some(hasUnsavedText)) return
    event.preventDefault()
    // What is stored by itself has time for that while people answer.
    saveAll()
  }
  const { signal } = signIn
  globalThis.window?.addEventListener('beforeunload', askBeforeClosing, { signal })
  globalThis.window?.addEventListener('pagehide', leave, { signal })
  // Whoever reaches the deployment again does not wait for the next attempt.
  const stopListening = returns.listen((apiBase) => apiBase === signIn.apiBase && saveAll())
  signal.addEventListener('abort', () => {
    stopListening()
    stopAccessChecks()
    leave()
    for (const session of sessions.values()) keepers.get(session)?.stop()
  })

  /** What a person leaves behind knowingly, if they go on soon after they were told of it. */
  let warning = { texts: '', until: 0 }
  connection.beforeLeaving(async (way) => {
    const unsaved = () => [...sessions.values()].filter(hasUnsavedText)
    const saved = () => Promise.all(unsaved().map((session) => session.settle()))
    await withTimeLimit(clock, LEAVE_LIMIT_MS, saved).catch(() => null)
    if (way === 'switch') return
    // A log-out deletes as well what other windows could not save, and what a crash has left.
    const left = [
      ...unsaved().flatMap((session) => session.unsaved() ?? []),
      ...(await unsavedTexts.readOthers()),
    ]
    const texts = JSON.stringify(left)
    const isWarned = texts === warning.texts && clock.now() < warning.until
    const [first] = left
    if (!first || isWarned) return
    warning = { texts, until: clock.now() + WARNING_AGE_MS }
    const name = first.path === undefined ? 'A document' : `“${lastSegment(first.path)}”`
    throw new Error(`${name} has changes that are not saved. Log out again to lose them.`)
  })

  function open(document: LoomwellDocument, format: DocumentFormat): KeptSaveSession {
    const { id } = document
    const onStored = events.dispatchDocumentStored
    const session = createSaveSession(document, {
      client,
      clock,
      format,
      signal,
      formerTexts,
      onStored,
    })
    sessions.set(id, session)
    void keepUnsaved(id, session)
    return session
  }

  /** Whatever the deployment does not have outlasts the window, from soon after it was typed. */
  async function keepUnsaved(id: string, session: KeptSaveSession) {
    let isKept = false
    let cancel: (() => void) | null = null
    function keep() {
      cancel?.()
      cancel = null
      const unsaved = session.unsaved()
      if (unsaved || isKept) unsavedTexts.keep(id, unsaved)
      isKept = unsaved !== null
    }
    const keeper = { keep, stop() {} }
    keepers.set(session, keeper)
    const left = await unsavedTexts.read(id)
    isKept = left.length > 0
    for (const unsaved of left) session.restore(unsaved)
    keep()
    if (signIn.signal.aborted) return
    const stop = session.store.subscribe(({ isDirty, isSaving, resolve, leftOver }, before) => {
      // What is sent is known again after a crash, so that nobody is in conflict with their own text.
      if (isSaving && !before.isSaving) keep()
      else if (leftOver !== before.leftOver) keep()
      else if (isDirty || resolve) cancel ??= clock.after(KEEP_DELAY_MS, keep)
      else if (isKept || cancel) keep()
    })
    // What an answer changes after that, nobody sees; the text is compared when it comes back.
    keeper.stop = () => {
      stop()
      cancel?.()
    }
  }

  async function release(session: KeptSaveSession) {
    const left = (holders.get(session) ?? 1) - 1
    holders.set(session, left)
    seenUntil.set(session, accessChanges.getState())
    const isStored = await session.settle()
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
    leftAt(path) {
      const session = [...sessions.values()].find(({ store }) => store.getState().path === path)
      const isSeen = session && seenUntil.get(session) === accessChanges.getState()
      return isSeen && session.store.getState().access === 'allowed' ? session.document() : null
    },
    async leftDocuments() {
      const left = await unsavedTexts.readLeft()
      return [...new Set(left.flatMap(({ path }) => path ?? []))]
    },
  }
}

/** Also one that waits for its person's answer: a log-out would delete it. */
function hasUnsavedText({ store }: SaveSession): boolean {
  const { isDirty, leftOver } = store.getState()
  return isDirty || leftOver.length > 0
}

export const saveSessionsOf = onePerConnection(createSaveSessions)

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
