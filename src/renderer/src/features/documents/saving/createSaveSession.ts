import { createStore } from 'zustand/vanilla'
import { withTimeLimit } from '@shared/async/timeLimit'
import type {
  DocumentUpdate,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { isNotFound } from '@renderer/services/loomwell/transport'
import { findSentText } from './findSentText'
import { keepOwnSide } from './joinTexts'
import type { KeptSaveSession, SaveSessionPorts, SessionEditor } from './saveSessionTypes'
import { advanceSession } from './session/reducer'
import {
  editedText,
  initialSessionState,
  type SessionInput,
  type SessionState,
  storedTextOf,
  unsavedTexts,
  type WriteOutcome,
} from './session/state'
import type { SessionEffect, SessionRunner } from './session/step'
import { isStaleRevisionError } from './writeFailures'

/** Later answers change nothing any more: what has become of the request is looked up before the next one. */
const ANSWER_LIMIT_MS = 60_000
/** To look it up takes a whole row of requests. */
const SEARCH_LIMIT_MS = 300_000

/** Carries out what the rules of a save session decide. */
export function createSaveSession(
  document: LoomwellDocument,
  ports: SaveSessionPorts,
): KeptSaveSession {
  const { format, clock, signal } = ports
  const store = createStore<SessionState>()(() => initialSessionState(document))
  let lastRead = document
  const { getState: state } = store
  const editors = new Set<SessionEditor>()
  const inputs: SessionInput[] = []
  const runner = createRunner(document.id, ports, { state, dispatch, editors })

  function dispatch(input: SessionInput) {
    // What an effect sets off waits until the step that asked for it has been carried out.
    if (inputs.push(input) > 1) return
    for (let next = inputs[0]; next; next = inputs[0]) {
      advance(next)
      inputs.shift()
    }
  }

  function advance(input: SessionInput) {
    try {
      const surroundings = { format, now: clock.now(), isEnded: signal.aborted }
      const step = advanceSession(state(), input, surroundings)
      store.setState(step.state, true)
      for (const effect of step.effects) carryOut(effect)
    } catch (error) {
      // An editor could not write its text out. The next save asks it again.
      console.error('[loomwell:documents]', error)
      if (state().task || input.type === 'next-task') dispatch({ type: 'interrupted' })
    }
  }

  function carryOut(effect: SessionEffect) {
    try {
      effect(runner)
    } catch (error) {
      // An editor that fails must not cost the text.
      console.error('[loomwell:documents]', error)
    }
  }

  const resolveConflict = (text: string) =>
    new Promise<void>((onEnd) => dispatch({ type: 'resolve-asked', text, onEnd }))
  const save = () => new Promise<boolean>((onEnd) => void dispatch({ type: 'save-asked', onEnd }))

  /** Whoever leaves writes what may be written; the rest is offered to them when they come back. */
  async function settle(): Promise<boolean> {
    if (state().isAutomatic) return save()
    if (editors.size === 0) dispatch({ type: 'put-aside' })
    return !state().draft && state().leftOver.length === 0
  }

  runner.listConflicts(false)

  return {
    documentId: document.id,
    store,
    text: () => editedText(state(), format),
    edit: (text) => dispatch({ type: 'edited', text }),
    editBehind: (text, was) => dispatch({ type: 'edited-behind', text, was }),
    insertImages: (text) => dispatch({ type: 'images-inserted', text }),
    setAutomatic: (isAutomatic) => dispatch({ type: 'automatic-set', isAutomatic }),
    save,
    settle,

    attach(editor) {
      editors.add(editor)
      return () => {
        editors.delete(editor)
        state().draft?.text() // While the editor that writes it out is still there.
        void settle()
      }
    },

    resolveConflict,
    async keepMine() {
      const { resolve, parkedText } = state()
      if (resolve) await resolveConflict(keepOwnSide(resolve.mergedContent, parkedText))
    },
    keepJoined: (text) => dispatch({ type: 'joined-text-edited', text }),
    loadLatest: () => new Promise((onEnd) => dispatch({ type: 'latest-asked', onEnd })),
    async openConflict(conflict) {
      if (await save()) dispatch({ type: 'conflict-opened', conflict })
    },

    receive(fresh) {
      lastRead = fresh
      dispatch({ type: 'received', document: fresh })
    },
    document: () => ({ ...lastRead, path: state().path, ...storedTextOf(state().stored) }),
    setCanEdit: (canEdit) => dispatch({ type: 'right-changed', canEdit }),
    checkAccess: (check) => dispatch({ type: 'access-checked', check }),

    restore: (kept) => dispatch({ type: 'found-unsaved', kept }),
    restoreLeftOver: () => dispatch({ type: 'left-over-wanted' }),
    discardLeftOver: () => dispatch({ type: 'left-over-discarded' }),
    unsaved() {
      const all = [...state().leftOver, ...unsavedTexts(state(), format)]
      const last = all.at(-1)
      return last ? { ...last, path: state().path, earlier: all.slice(0, -1) } : null
    },
  }
}

interface LiveSession {
  state(): SessionState
  dispatch(input: SessionInput): void
  editors: ReadonlySet<SessionEditor>
}

function createRunner(
  documentId: string,
  { client, clock, format, formerTexts, onStored }: SaveSessionPorts,
  { state, dispatch, editors }: LiveSession,
): SessionRunner {
  const archive = { client, format, formerTexts }
  let cancelTimer = () => {}
  /** Without an end, one lost answer would keep all that is typed later from being stored. */
  const inTime = <Answer>(answer: Promise<Answer>, limitMs = ANSWER_LIMIT_MS) =>
    withTimeLimit(clock, limitMs, () => answer)

  /** Where a write fails because the document has changed or been moved, its newest record is needed, too. */
  async function outcomeOf(
    path: string,
    write: () => Promise<DocumentUpdate>,
  ): Promise<WriteOutcome> {
    try {
      return { answer: await write() }
    } catch (failure) {
      if (!isNotFound(failure) && !isStaleRevisionError(failure)) return { failure, fresh: null }
      try {
        return { failure, fresh: await inTime(client.readDocumentById(documentId)) }
      } catch (cause) {
        // The deployment has only just gone away: then all of it is tried again.
        return { failure: isFinalFailure(cause) ? failure : cause, fresh: null }
      }
    }
  }

  return {
    find: (sent) =>
      void inTime(findSentText(documentId, sent, archive), SEARCH_LIMIT_MS).then(
        (where) => dispatch({ type: 'found', sent, where }),
        (failure: unknown) => dispatch({ type: 'found', sent, where: null, failure }),
      ),
    async write(sent) {
      const { path, content, base } = sent
      const outcome = await outcomeOf(path, () =>
        inTime(client.updateDocument(path, content, base.revision)),
      )
      dispatch({ type: 'written', sent, outcome })
    },
    async resolve(sent) {
      const { path, stored, text, resolve } = sent
      const { conflictId, currentRevision } = resolve
      const outcome = await outcomeOf(path, async () => {
        // The other side may cite sources that the last stored text did not know.
        const theirs = await inTime(client.readDocument(path))
        const content = format.storedText(text, stored.content, theirs.content)
        return inTime(
          conflictId
            ? client.resolveConflict(path, conflictId, content, currentRevision)
            : client.updateDocument(path, content, currentRevision),
        )
      })
      dispatch({ type: 'resolved', sent, outcome })
    },
    read: () =>
      void inTime(client.readDocumentById(documentId)).then(
        (fresh) => dispatch({ type: 'read', fresh }),
        (failure: unknown) => dispatch({ type: 'read', fresh: null, failure }),
      ),
    async listConflicts(endsTask) {
      const conflicts = await inTime(client.listConflicts(state().path)).catch(() => null)
      dispatch({ type: 'listed', conflicts, endsTask })
    },

    wait(ms) {
      cancelTimer()
      cancelTimer = clock.after(ms, () => dispatch({ type: 'due' }))
    },
    stopWaiting: () => cancelTimer(),
    showText(text) {
      for (const editor of editors) editor.showText(text)
    },
    tellStored: onStored,
    startNextTask: () => dispatch({ type: 'next-task' }),
    tellEnd: (onEnd, isStored) => onEnd(isStored),
  }
}
