import { createSerialQueue } from '@shared/async/queue'
import { latest } from '@shared/async/latest'
import { uniqueId } from '@shared/ids/uniqueId'
import { backoff, type BackoffRule } from '@shared/time/backoff'
import type { Clock } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { EmailDraft, EmailFields } from '@renderer/services/loomwell/emailDrafts/emailDraft'
import type { EmailDraftClient } from '@renderer/services/loomwell/emailDrafts/emailDraftClient'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { untilReturn } from '@renderer/services/session/returns'
import { isNotFound } from '@renderer/services/loomwell/transport'
import { type FileBridge, onUploadProgress } from '@renderer/services/loomwell/uploads/desktopFiles'
import type { KeptValues } from '@renderer/services/drafts/keptValues'
import {
  asStored,
  type EditedDraft,
  type EmailText,
  fieldsOfText,
  hasSameFields,
  isEdited,
  type UnsavedEmail,
  withListed,
  withUnsaved,
} from './draftText'
import {
  CHANGED_ELSEWHERE,
  describeEmailDraftError,
  isResolved,
  isRevisionConflict,
} from './emailDraftErrors'

export interface ReviewedDraftState extends EditedDraft {
  /** HTML of the whole e-mail, from deployments that keep no edits. */
  readonly previewHtml: string
  /** How often an agent or a colleague has changed the text. */
  readonly arrivals: number
  readonly isSaving: boolean
  readonly isUploading: boolean
  readonly isSending: boolean
  readonly isDiscarding: boolean
  /** In percent; null while nobody knows. */
  readonly progress: number | null
  readonly error: string
  /** The last change of the draft has failed: it is not what the person wants to send. */
  readonly hasFailed: boolean
}

/** - sent, gone: nothing is left to review
 *  - kept: it is still here, and says why */
type Outcome = 'sent' | 'gone' | 'kept'

/** One e-mail under review. It looks after its own text, also while it is not on screen. */
export interface ReviewedDraft {
  readonly id: string
  /** Other conversations may have a draft with the same id. */
  readonly name: string
  readonly store: ReadableStore<ReviewedDraftState>
  edit(change: Partial<EmailText>): void
  /** Stores what was written. What failed before is tried again. */
  save(): Promise<void>
  attach(file: File): Promise<void>
  detach(attachmentId: string): Promise<void>
  refreshSignature(): Promise<void>
  send(): Promise<Outcome>
  discard(): Promise<Outcome>
  /** Returns whether nothing was changed here since: what was listed meanwhile is no older than this. */
  watch(): () => boolean
  /** Takes in what the deployment lists. */
  receive(listed: EmailDraft): void
  /** Takes in what the deployment lists in place of a text that conflicts with it. Returns that text. */
  reload(listed: EmailDraft): EmailText | null
  /** Puts unsaved text where it outlasts the window. */
  keepUnsaved(): void
  /** Nothing is left to review: what was written here goes with it. */
  forget(): void
}

export interface ReviewedDraftPorts {
  name: string
  client: EmailDraftClient
  clock: Clock
  /** Fires when the window leaves the session. */
  signal: AbortSignal
  unsaved: KeptValues<UnsavedEmail>
  /** What was kept of it before. */
  before?: UnsavedEmail | undefined
  /** Whether the deployment keeps edits. Otherwise they stay here until the e-mail is sent. */
  keepsEdits: boolean
  /** Absent on the web. */
  bridge?: FileBridge
}

const SAVE_DELAY_MS = 600
/** Also of somebody who never pauses, a program that is killed loses no more than the last words. */
const KEEP_DELAY_MS = 300
const RETRY: BackoffRule = { baseMs: 2000, maxExponent: 4, ceilingMs: 30_000, jitter: 0.2 }

/** Nobody can write on or add anything. */
export const isClosed = ({ isUploading, isSending, isDiscarding }: ReviewedDraftState) =>
  isUploading || isSending || isDiscarding

export const isBusy = (state: ReviewedDraftState) => state.isSaving || isClosed(state)

export function createReviewedDraft(
  listed: EmailDraft,
  { name, client, clock, signal, unsaved, before, keepsEdits, bridge }: ReviewedDraftPorts,
): ReviewedDraft {
  const { id } = listed
  const restored = before ? withUnsaved(listed, before) : asStored(listed)
  const store = createStore<ReviewedDraftState>(() => ({
    ...restored,
    previewHtml: listed.renderedPreviewHtml,
    arrivals: 0,
    isSaving: false,
    isUploading: false,
    isSending: false,
    isDiscarding: false,
    progress: null,
    error: '',
    hasFailed: false,
  }))
  const state = store.getState
  const set = (change: Partial<ReviewedDraftState>) => store.setState(change)

  const inTurn = createSerialQueue()
  const nextPreview = latest()
  let isKept = before !== undefined
  let cancelSave = () => {}
  let cancelKeep: (() => void) | null = null
  let failedSaves = 0
  let changes = 0
  /** A text whose way to the deployment nobody knows the end of. */
  let sent: EmailFields | undefined

  function keepUnsaved() {
    cancelKeep?.()
    cancelKeep = null
    const { edits, stored, draft } = state()
    const isLeft = isEdited(state())
    if (isLeft || isKept)
      unsaved.keep(name, isLeft ? { edits, stored, revision: draft.revision } : null)
    isKept = isLeft
  }

  function fail(failure: unknown, fallback: string) {
    if (signal.aborted) return
    set({ hasFailed: true, error: describeEmailDraftError(failure, fallback) })
  }

  async function listedNow(): Promise<EmailDraft | undefined> {
    const drafts = await client.list()
    return drafts.find((draft) => draft.id === id && draft.status === 'staged')
  }

  /** Once more where only the revision was old, because an agent has added a file or an answer was lost. */
  async function change(run: () => Promise<EmailDraft>): Promise<EmailDraft> {
    try {
      return await run()
    } catch (failure) {
      if (!isRevisionConflict(failure)) throw failure
      const now = await listedNow()
      if (!now) throw failure
      set(withListed(state(), now, sent))
      if (state().hasConflict) throw failure
      return run()
    }
  }

  /** One change after the other, each made to the revision that the one before has left. */
  const changeInTurn = (run: () => Promise<EmailDraft>) =>
    inTurn(async () => {
      set({ draft: await change(run) })
      changes += 1
    })

  function planSave(ms: number, { after } = clock) {
    cancelSave()
    cancelSave = after(ms, () => {
      if (state().hasConflict) keepUnsaved()
      else if (keepsEdits) void save()
      else void renewPreview()
    })
  }

  async function renewPreview() {
    keepUnsaved()
    const attempt = nextPreview(signal)
    try {
      const previewHtml = await client.renderPreview(id, fieldsOfText(state().edits))
      if (!attempt.aborted) set({ previewHtml })
    } catch {
      // The text itself is on screen; the next key asks again.
    }
  }

  async function storeText(): Promise<void> {
    if (state().hasConflict) throw new Error(CHANGED_ELSEWHERE)
    if (isEdited(state())) {
      keepUnsaved()
      set({ isSaving: true })
      try {
        set({ draft: await change(update) })
      } finally {
        changes += 1
        set({ isSaving: false })
      }
      failedSaves = 0
    }
    set({ hasFailed: false, error: '' })
    keepUnsaved()
  }

  async function update(): Promise<EmailDraft> {
    const fields = fieldsOfText(state().edits)
    if (hasSameFields(fields, state().stored)) return state().draft
    sent = fields
    const draft = await client.update(state().draft, fields)
    sent = undefined
    set({ stored: fields })
    return draft
  }

  /** Fails when the text could not be stored; the draft says so by then. */
  async function flush(): Promise<void> {
    cancelSave()
    if (!keepsEdits) return
    const waits = untilReturn(clock)
    try {
      await inTurn(storeText)
    } catch (failure) {
      fail(failure, 'Loomwell could not save this draft.')
      if (!isFinalFailure(failure) && !state().hasConflict && !signal.aborted)
        planSave(backoff(failedSaves++, RETRY), waits)
      throw failure
    }
  }

  const save = () =>
    flush().catch(() => {
      // The draft shows it.
    })

  /** Changes more than the text, which is stored before. */
  async function changeBeside(run: () => Promise<EmailDraft>, fallback: string) {
    try {
      await flush()
    } catch {
      return
    }
    try {
      await changeInTurn(run)
      set({ hasFailed: false, error: '' })
    } catch (failure) {
      fail(failure, fallback)
    }
  }

  async function deliver(): Promise<Outcome> {
    // Somebody may go on writing until the fields are closed.
    do await flush()
    while (keepsEdits && isEdited(state()))
    const { draft, edits } = state()
    if (keepsEdits) {
      await client.send(draft)
      return 'sent'
    }
    // The deployment would not notice that an agent has written the e-mail anew.
    const now = await listedNow()
    if (!now) return 'gone'
    if (!hasSameFields(asStored(now).stored, asStored(draft).stored)) {
      set({ hasConflict: true })
      return 'kept'
    }
    await client.sendFields(id, fieldsOfText(edits))
    return 'sent'
  }

  /** What has become of an e-mail whose sending failed. It may be on its way all the same. */
  async function afterFailure(failure: unknown): Promise<Outcome> {
    if (isResolved(failure)) return 'gone'
    if (isRevisionConflict(failure)) set({ hasConflict: true })
    if (isFinalFailure(failure) || state().hasFailed) return 'kept'
    return (await listedNow()) ? 'kept' : 'sent'
  }

  function forget() {
    cancelSave()
    cancelKeep?.()
    cancelKeep = null
    nextPreview.abort()
    if (isKept) unsaved.keep(name, null)
    isKept = false
  }

  if (isEdited(restored) && !restored.hasConflict) planSave(SAVE_DELAY_MS)

  return {
    id,
    name,
    store,
    save,
    keepUnsaved,
    forget,
    edit(change) {
      const { edits, hasFailed, error } = state()
      set({ edits: { ...edits, ...change }, error: hasFailed ? error : '' })
      cancelKeep ??= clock.after(KEEP_DELAY_MS, keepUnsaved)
      planSave(SAVE_DELAY_MS)
    },

    async attach(file) {
      // The file may have been chosen while the text before it is still being stored.
      if (!keepsEdits || isClosed(state())) return
      const uploadId = uniqueId()
      const stopProgress = onUploadProgress(bridge, ({ bytesSent, totalBytes, ...upload }) => {
        if (upload.uploadId !== uploadId) return
        const percentage = Math.min(100, Math.round((bytesSent / totalBytes) * 100))
        set({ progress: totalBytes > 0 ? percentage : null })
      })
      set({ isUploading: true, progress: null, hasFailed: false, error: '' })
      await changeBeside(
        () => client.attach(state().draft, file, uploadId),
        'Loomwell could not attach that file.',
      )
      stopProgress()
      set({ isUploading: false, progress: null })
    },
    detach: (attachmentId) =>
      changeBeside(
        () => client.detach(state().draft, attachmentId),
        'Loomwell could not remove that attachment.',
      ),
    refreshSignature: () =>
      changeBeside(async () => {
        const draft = await client.refreshSignature(state().draft)
        if (draft.signatureState !== 'unavailable') return draft
        set({ draft })
        throw new Error('Loomwell could not load the Gmail signature. Try again.')
      }, 'Loomwell could not refresh the Gmail signature.'),

    async send() {
      if (isClosed(state()) || state().hasFailed || state().hasConflict) return 'kept'
      set({ isSending: true, error: '' })
      let outcome: Outcome = 'kept'
      try {
        outcome = await deliver()
      } catch (failure) {
        outcome = await afterFailure(failure).catch(() => 'kept' as const)
        if (outcome === 'kept' && !state().hasFailed)
          set({ error: describeEmailDraftError(failure, 'Failed to send email.') })
      }
      changes += 1
      set({ isSending: false })
      if (outcome !== 'kept') forget()
      return outcome
    },

    async discard() {
      if (isBusy(state())) return 'kept'
      cancelSave()
      set({ isDiscarding: true, error: '' })
      try {
        await inTurn(() => client.cancel(id))
      } catch (failure) {
        if (!isResolved(failure) && !isNotFound(failure)) {
          set({
            isDiscarding: false,
            error: describeEmailDraftError(failure, 'Loomwell could not discard this draft.'),
          })
          if (isEdited(state()) && !state().hasConflict) planSave(SAVE_DELAY_MS)
          return 'kept'
        }
      }
      changes += 1
      set({ isDiscarding: false })
      forget()
      return 'gone'
    },

    watch() {
      const seen = changes
      return () => changes === seen && !isBusy(state())
    },
    receive(now) {
      const { arrivals, draft, edits } = state()
      const next = withListed(state(), now, sent)
      const isNew = next.draft.revision !== draft.revision
      const isNewText = !hasSameFields(fieldsOfText(next.edits), fieldsOfText(edits))
      set({
        ...next,
        ...(isNew && { previewHtml: now.renderedPreviewHtml }),
        ...(isNewText && { arrivals: arrivals + 1 }),
      })
      if (isEdited(next) && !next.hasConflict) planSave(SAVE_DELAY_MS)
    },
    reload(now) {
      const { arrivals, edits, hasConflict } = state()
      const replaced = hasConflict && isEdited(state()) ? edits : null
      set({
        ...asStored(now),
        previewHtml: now.renderedPreviewHtml,
        arrivals: arrivals + 1,
        hasFailed: false,
        error: '',
      })
      keepUnsaved()
      return replaced
    },
  }
}
