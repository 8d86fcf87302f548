import { createSerialQueue } from '@shared/async/queue'
import { backoff, type BackoffRule } from '@shared/time/backoff'
import { createStore } from 'zustand/vanilla'
import type {
  DocumentUpdate,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { isFinalFailure } from '@renderer/services/loomwell/readUntilAnswered'
import { isNotFound } from '@renderer/services/loomwell/transport'
import { findSentText, holdsSentText, type SentText } from './findSentText'
import { joinTexts } from './joinTexts'
import { type ResolveState, resolveStateFromConflict, resolveStateFromTexts } from './resolveState'
import type {
  KeptSaveSession,
  SaveSessionPorts,
  SaveSessionState,
  SessionEditor,
  StoredText,
  UnsavedText,
} from './saveSessionTypes'
import { failureText, isStaleRevisionError } from './writeFailures'

const AUTOSAVE_DEBOUNCE_MS = 800
const MAX_OWN_REVISIONS = 50
/** How often a text that nobody else has changed is written again on a newer revision. */
const MAX_FAST_FORWARDS = 2
const RETRIES: BackoffRule = { baseMs: 5000, maxExponent: 3, ceilingMs: 30_000 }
const DAMAGED = 'This document has an invalid citation bundle. Repair it before saving.'

interface Draft {
  readonly base: StoredText
  text(): string
}

interface RefusedWrite {
  base: StoredText
  mine: string
  content: string
  attempt: number
}

/** Asks for the text only once: writing a long document out takes a while. */
function once(text: string | (() => string)): () => string {
  let known = typeof text === 'string' ? text : null
  return () => (known ??= typeof text === 'string' ? text : text())
}

const storedTextOf = ({ revision, content }: StoredText): StoredText => ({ revision, content })

export function createSaveSession(
  document: LoomwellDocument,
  { client, clock, signal, format, formerTexts, onStored }: SaveSessionPorts,
): KeptSaveSession {
  const archive = { client, format, formerTexts }
  const store = createStore<SaveSessionState>()(() => ({
    path: document.path,
    stored: storedTextOf(document),
    isDirty: false,
    isSaving: false,
    saveError: '',
    savedAt: null,
    resolve: null,
    isResolving: false,
    resolveError: '',
    conflicts: [],
    access: 'allowed',
    canEdit: true,
    leftOver: [],
  }))
  const { getState: state, setState } = store
  /** Every request waits for the one before, so that no answer meets a state that it does not know. */
  const inTurn = createSerialQueue()
  const editors = new Set<SessionEditor>()
  const ownRevisions = new Set<string>()

  let draft: Draft | null = null
  let isAutomatic = true
  /** What the text to be resolved already holds of the draft. */
  let parkedText = ''
  let unanswered: SentText | null = null
  /** It was not there when somebody looked, and may have come after that. */
  let late: SentText | null = null
  let cancelTimer = () => {}
  /** Writes asked for up to this one ended with a failure; the person has to ask again. */
  let refusedRequest = 0
  let lastRequest = 0
  let failures = 0
  let lastAccessChange = -Infinity

  const editable = ({ content }: Pick<StoredText, 'content'>) => format.editableText(content)
  const text = () => draft?.text() ?? editable(state().stored)
  const canWrite = () => {
    const { resolve, access, canEdit } = state()
    return !signal.aborted && !resolve && access === 'allowed' && canEdit
  }

  function setDraft(next: Draft | null) {
    draft = next
    setState({ isDirty: next !== null })
  }

  function showText(newText: string) {
    for (const editor of editors) editor.showText(newText)
  }

  /** Nothing is left of what was typed. */
  function dropDraft() {
    const base = draft?.base
    cancelTimer()
    setDraft(null)
    setState({ saveError: '' })
    if (base && base.revision !== state().stored.revision) showText(editable(state().stored))
  }

  function planWrite(waitMs = AUTOSAVE_DEBOUNCE_MS) {
    cancelTimer()
    if (!isAutomatic) return
    cancelTimer = clock.after(waitMs, () => {
      const request = (lastRequest += 1)
      void inTurn(async () => {
        if (request > refusedRequest) await write()
      })
    })
  }

  function keepOwn(answer: StoredText): StoredText {
    const stored = storedTextOf(answer)
    ownRevisions.add(stored.revision)
    if (ownRevisions.size > MAX_OWN_REVISIONS) {
      ownRevisions.clear()
      ownRevisions.add(stored.revision)
    }
    failures = 0
    unanswered = null
    late = null
    setState({ stored, savedAt: clock.now(), saveError: '' })
    onStored({ ...stored, path: state().path })
    return stored
  }

  /** What was typed after `was` goes on top of what the deployment made of it. */
  function continueOn(stored: StoredText, was: string) {
    const newest = draft?.text() ?? was
    const kept = editable(stored)
    if (newest === was || newest === kept) {
      setDraft(null)
      if (kept !== newest) showText(kept)
      return
    }
    if (kept === was) return setDraft({ base: stored, text: () => newest })
    joinDraft(stored, newest, was, kept)
  }

  /** Where both texts have changed the same lines, the person decides. */
  function joinDraft(base: StoredText, newest: string, was: string, other: string) {
    const joined = joinTexts(newest, was, other)
    setDraft({ base, text: () => (joined.isClean ? joined.text : newest) })
    if (joined.isClean) {
      showText(joined.text)
      return planWrite()
    }
    const { revision } = base
    const mergedContent = joined.text
    park({ tier: 'text', baseRevision: revision, currentRevision: revision, mergedContent }, newest)
  }

  function park(resolve: ResolveState, mine: string) {
    cancelTimer()
    unanswered = null
    parkedText = mine
    setState({ resolve, resolveError: '', saveError: '' })
  }

  function refuse(saveError: string) {
    refusedRequest = lastRequest
    setState({ saveError })
  }

  function fail(failure: unknown) {
    refuse(failureText(failure, 'Save failed.'))
    if (!signal.aborted && !isFinalFailure(failure)) planWrite(backoff(failures, RETRIES))
    failures += 1
  }

  async function settleUnanswered(sent: SentText) {
    const { fresh, isStored, parked } = await findSentText(state().path, sent, archive)
    const { mine, joined } = sent
    late = unanswered
    unanswered = null
    if (parked) park({ ...parked, ...(joined && { joinedText: joined.text }) }, mine)
    else if (isStored) continueOn(keepOwn(fresh), mine)
  }

  async function write(): Promise<void> {
    try {
      if (unanswered && canWrite()) await settleUnanswered(unanswered)
    } catch (failure) {
      // A document that is gone may have been moved: the next write finds out.
      if (!isFinalFailure(failure)) return fail(failure)
    }
    try {
      for (let attempt = 0; draft && canWrite(); attempt += 1) {
        const { base } = draft
        const mine = draft.text()
        if (attempt === 0 && mine === editable(base)) return dropDraft()
        if (format.isDamaged(base.content) || format.isDamaged(mine)) return refuse(DAMAGED)
        unanswered = { base, mine }
        setState({ isSaving: true, saveError: '' })
        const content = format.storedText(mine, base.content)
        const isDone = await client.updateDocument(state().path, content, base.revision).then(
          (answer) => takeAnswer(answer, mine),
          (failure: unknown) => recover(failure, { base, mine, content, attempt }),
        )
        if (isDone) return
      }
    } finally {
      setState({ isSaving: false })
    }
  }

  async function takeAnswer(answer: DocumentUpdate, mine: string): Promise<true> {
    if (answer.status === 'committed') {
      continueOn(keepOwn(answer), mine)
      return true
    }
    const resolve = resolveStateFromConflict(answer, format)
    park(resolve, mine)
    // Where only the lists of sources differed, nobody has anything to decide.
    const isJoined =
      resolve.mergedContent !== answer.merged_content && !resolve.mergedContent.includes('<<<<<<<')
    const joined = isJoined ? resolve.mergedContent : await joinWithLate(mine)
    await (joined === null ? refreshConflicts() : sendResolved(resolve, joined))
    return true
  }

  /** Null unless the other side of a conflict is what the person wrote before. */
  async function joinWithLate(mine: string): Promise<string | null> {
    const fresh = late && (await readQuietly())
    if (!late || !fresh || !holdsSentText(fresh, late, format)) return null
    const { text: joined, isClean } = joinTexts(mine, late.mine, editable(fresh))
    return isClean ? joined : null
  }

  /** False when the newest text is to be written once more. */
  async function recover(failure: unknown, refused: RefusedWrite): Promise<boolean> {
    const isStale = isStaleRevisionError(failure)
    if (isStale || isFinalFailure(failure)) unanswered = null
    if (!isStale && !isNotFound(failure)) {
      fail(failure)
      return true
    }
    const path = state().path
    const read = isStale ? client.readDocument(path) : client.readDocumentById(document.id)
    const fresh = await read.catch(() => null)
    if (!fresh || (!isStale && fresh.path === path)) return (fail(failure), true)
    if (!isStale) {
      // Somebody has moved the document.
      setState({ path: fresh.path })
      return false
    }
    const { base, mine, content, attempt } = refused
    const isUnchanged = [base.content, content].includes(fresh.content) || editable(fresh) === mine
    if (!isUnchanged || attempt >= MAX_FAST_FORWARDS) {
      park(resolveStateFromTexts(base.revision, mine, fresh, format), mine)
      return true
    }
    const stored = storedTextOf(fresh)
    setState({ stored })
    if (draft) setDraft({ ...draft, base: stored })
    return false
  }

  async function sendResolved(resolve: ResolveState, resolved: string) {
    const { path, stored } = state()
    const { conflictId, currentRevision } = resolve
    setState({ isResolving: true, resolveError: '' })
    try {
      // The other side may cite sources that the last stored text did not know.
      const theirs = await client.readDocument(path)
      const content = format.storedText(resolved, stored.content, theirs.content)
      const answer = conflictId
        ? await client.resolveConflict(path, conflictId, content, currentRevision)
        : await client.updateDocument(path, content, currentRevision)
      if (answer.status === 'conflict')
        setState({ resolve: resolveStateFromConflict(answer, format) })
      else {
        const kept = keepOwn(answer)
        setState({ resolve: null })
        finishResolving(kept)
      }
      await refreshConflicts()
    } catch (failure) {
      const fresh = isStaleRevisionError(failure) && (await readQuietly())
      if (fresh)
        setState({ resolve: resolveStateFromTexts(currentRevision, resolved, fresh, format) })
      else setState({ resolveError: failureText(failure, 'Failed to resolve conflict.') })
    } finally {
      setState({ isResolving: false })
    }
  }

  function finishResolving(stored: StoredText) {
    if (text() !== parkedText && draft) return continueOn(stored, parkedText)
    setDraft(null)
    showText(editable(stored))
  }

  const readQuietly = () => client.readDocument(state().path).catch(() => null)

  /** The list informs; without an answer the last one stands. */
  async function refreshConflicts() {
    const conflicts = await client.listConflicts(state().path).catch(() => null)
    if (conflicts) setState({ conflicts })
  }

  function adopt(fresh: StoredText) {
    const { stored } = state()
    if (fresh.revision === stored.revision || ownRevisions.has(fresh.revision)) return
    setState({ stored: storedTextOf(fresh) })
    if (!draft) showText(editable(fresh))
  }

  function save(): Promise<boolean> {
    const request = (lastRequest += 1)
    cancelTimer()
    return inTurn(async () => {
      const isWanted = () => draft && canWrite() && request > refusedRequest
      if (isWanted()) await write()
      // What was typed meanwhile was not part of what somebody asked for.
      while (isAutomatic && isWanted()) await write()
      return !draft && !state().resolve
    })
  }

  /** Whoever leaves writes what may be written; the rest is offered to them when they come back. */
  async function settle(): Promise<boolean> {
    if (isAutomatic) return save()
    const left = draft && editors.size === 0 && unsaved()
    if (left) {
      setDraft(null)
      setState({ leftOver: [...state().leftOver, left] })
    }
    return !draft && state().leftOver.length === 0
  }

  function unsaved(): UnsavedText | null {
    const { stored, resolve } = state()
    const { conflictId, joinedText } = resolve ?? {}
    if (!draft && joinedText === undefined) return null
    return {
      base: draft?.base ?? stored,
      text: text(),
      ...(unanswered && { sent: unanswered.mine }),
      ...(conflictId && joinedText !== undefined && { joined: { conflictId, text: joinedText } }),
    }
  }

  function restore({ base, text: mine, sent = mine, joined }: UnsavedText) {
    if (draft) return joinDraft(draft.base, draft.text(), editable(base), mine)
    unanswered = { base, mine: sent, joined }
    setDraft({ base, text: () => mine })
    showText(mine)
    planWrite()
  }

  function edit(given: string | (() => string)) {
    const base = draft?.base ?? state().stored
    const isUndone = typeof given === 'string' && given === editable(base)
    if (isUndone && !unanswered && !state().isSaving && !state().resolve) return dropDraft()
    setDraft({ base, text: once(given) })
    if (canWrite()) planWrite()
  }

  void refreshConflicts()

  return {
    documentId: document.id,
    store,
    text,
    edit,
    save,

    attach(editor) {
      editors.add(editor)
      return () => {
        editors.delete(editor)
        draft?.text() // While the editor that writes it out is still there.
        void settle()
      }
    },

    insertImages(newText) {
      const { resolve } = state()
      edit(newText)
      if (!resolve) return void save()
      parkedText = newText
      const { joinedText: _replaced, ...others } = resolve
      setState({ resolve: { ...others, mergedContent: newText } })
    },

    keepJoined(joinedText) {
      const { resolve } = state()
      if (resolve) setState({ resolve: { ...resolve, joinedText } })
    },

    async resolveConflict(resolved) {
      const { resolve, isResolving, stored, access, canEdit } = state()
      if (!resolve || isResolving || access !== 'allowed' || !canEdit) return
      if (format.isDamaged(stored.content) || format.isDamaged(resolved)) {
        return setState({ resolveError: DAMAGED })
      }
      setState({ isResolving: true })
      await inTurn(() => sendResolved(resolve, resolved))
    },

    async loadLatest() {
      const { resolve, isResolving, access } = state()
      if (!resolve || isResolving || access !== 'allowed') return
      // Until the answer is there the conflict stands, so that nothing given up is written.
      setState({ isResolving: true, resolveError: '' })
      await inTurn(async () => {
        try {
          const fresh = storedTextOf(await client.readDocument(state().path))
          setDraft(null)
          setState({ stored: fresh, saveError: '' })
          showText(editable(fresh))
          onStored({ ...fresh, path: state().path })
        } catch (failure) {
          setState({ saveError: failureText(failure, 'Failed to load latest.') })
        } finally {
          setState({ resolve: null, isResolving: false })
        }
      })
    },

    async openConflict(conflict) {
      if (!(await save())) return
      park(resolveStateFromConflict(conflict, format), text())
    },

    receive(fresh) {
      setState({ path: fresh.path })
      if (state().access === 'denied') {
        setState({ access: 'allowed' })
        if (draft && canWrite()) planWrite()
      }
      if (fresh.revision === state().stored.revision || ownRevisions.has(fresh.revision)) return
      if (ownRevisions.size === 0 && !state().isSaving) return adopt(fresh)
      // It may have been read before the last write of this window.
      void inTurn(async () => {
        const newest = await readQuietly()
        if (newest) adopt(newest)
      })
    },

    setCanEdit(canEdit) {
      if (canEdit === state().canEdit) return
      setState({ canEdit })
      if (canEdit) return
      cancelTimer()
      if (!draft) setState({ resolve: null, resolveError: '', saveError: '' })
    },

    checkAccess({ path, accessChange, status }) {
      if (path !== state().path || accessChange < lastAccessChange) return
      lastAccessChange = accessChange
      setState({ access: status })
      if (status !== 'allowed') cancelTimer()
      else if (draft && canWrite()) planWrite()
    },

    setAutomatic(automatic) {
      isAutomatic = automatic
      if (!automatic) cancelTimer()
    },
    editBehind(newText, was) {
      joinDraft(draft?.base ?? state().stored, newText, was, text())
    },
    restoreLeftOver() {
      const { leftOver } = state()
      setState({ leftOver: [] })
      leftOver.forEach(restore)
    },
    discardLeftOver: () => setState({ leftOver: [] }),

    settle,
    restore({ earlier = [], ...last }) {
      const left = [...earlier, last]
      if (!format.asksBeforeRestoring) return left.forEach(restore)
      const news = left.filter(({ text: mine }) => mine !== editable(state().stored))
      if (news.length > 0) setState({ leftOver: [...state().leftOver, ...news] })
    },
    unsaved() {
      const own = unsaved()
      const all = own ? [...state().leftOver, own] : state().leftOver
      const last = all.at(-1)
      return last ? { ...last, earlier: all.slice(0, -1) } : null
    },
  }
}
