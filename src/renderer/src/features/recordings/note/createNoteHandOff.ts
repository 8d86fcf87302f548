import { filledText, having, nullable, oneOf, text, type Checked } from '@shared/json/checks'
import { uniqueId } from '@shared/ids/uniqueId'
import { createStore } from 'zustand/vanilla'
import type { ChatThreadController, ReasoningEffortController } from '@renderer/features/chat'
import { REASONING_EFFORTS } from '@renderer/services/chatStream'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { ToastStore } from '@renderer/kit/toasts/toastStore'
import { ChatTransportError } from '@renderer/services/chatStream/transportFailure'
import { isChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { createUploadClient } from '@renderer/services/loomwell/uploads/uploadClient'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import { filesOf, isMeetingNote, notePrompt, noteTitle, type MeetingNote } from './meetingNote'

/** What the new chat begins with: the same for every try under one id, or the deployment refuses it. */
const isRequest = having({
  text: filledText,
  title: filledText,
  target: nullable(text),
  reasoningEffort: oneOf(REASONING_EFFORTS),
})

const isNoteUnderWay = having(
  {
    /** However often it is sent, the deployment makes one chat of it. */
    id: filledText,
    note: isMeetingNote,
    uploaded: having({}, { summary: isChatAttachment, transcript: isChatAttachment }),
  },
  {
    request: isRequest,
    /** The window that could not send it. There it waits until its person presses again. */
    failedIn: text,
  },
)
type NoteUnderWay = Checked<typeof isNoteUnderWay>

/** Sends notes of meetings to new chats, one at a time. */
export interface NoteHandOff {
  /** Whose note is on its way. */
  readonly store: ReadableStore<{ readonly recordingId: string | null }>
  /**
   * Resolves once a new chat has the note, and fails with the reason. The chat comes on screen if the person
   * still looks at the recording by then.
   */
  send(note: MeetingNote, isWatched: () => boolean): Promise<void>
  /** Sends what was left when its person went elsewhere or the program ended. */
  resume(): Promise<void>
}

interface HandOffPorts {
  connection: Connection
  chat: Pick<ChatThreadController, 'store' | 'startNewChat' | 'submitChat' | 'openChatConversation'>
  reasoning: Pick<ReasoningEffortController, 'effortFor'>
  toast: Pick<ToastStore, 'success' | 'error'>
  openRecording(recordingId: string): void
}

const PLACE = 'next'
const FAILURE_TOAST_MS = 10_000

/** To be made for each connection: a note belongs to the person and the deployment that it was sent from. */
export function createNoteHandOff(ports: HandOffPorts): NoteHandOff {
  const { connection, chat, reasoning, toast, openRecording } = ports
  const { signal } = connection.session
  const store = createStore<{ recordingId: string | null }>(() => ({ recordingId: null }))
  const uploads = createUploadClient(connection.transport)
  const kept = keptValuesOf<NoteUnderWay>(connection, 'meeting-note', isNoteUnderWay)
  let failed: NoteUnderWay | null = null
  const left = kept.read(PLACE).then((notes) => {
    const note = notes.at(-1)
    if (note?.failedIn === CLIENT_ID) failed = note
    return note
  })

  async function deliver(begun: NoteUnderWay, isWatched: () => boolean) {
    const { note } = begun
    let underWay = begun
    const keep = (change: Partial<NoteUnderWay>) => {
      underWay = { ...underWay, ...change }
      kept.keep(PLACE, underWay)
    }
    failed = null
    store.setState({ recordingId: note.recordingId })
    keep({ failedIn: undefined })
    try {
      for (const { source, ...file } of filesOf(note)) {
        if (underWay.uploaded[source]) continue
        const attachment = await uploads.uploadChatAttachment(file, { signal })
        keep({ uploaded: { ...underWay.uploaded, [source]: attachment } })
      }
      const { request: before } = underWay
      const reasoningEffort = before?.reasoningEffort ?? (await reasoning.effortFor(null, signal))
      const isUnseen = !isWatched()
      const key = chat.startNewChat({ isUnseen, target: before?.target })
      const target = chat.store.getState().chatThreads.get(key)?.projectTarget ?? null
      keep({ request: before ?? { ...chatOf(note), target, reasoningEffort } })
      await submit(key, underWay)
      kept.keep(PLACE, null)
      if (isUnseen) tellOfChat(note, key)
    } catch (failure) {
      // Whoever comes back to the deployment has it sent then.
      if (signal.aborted) throw failure
      if (isAborted(failure)) return kept.keep(PLACE, null)
      const isRefused = underWay.request && !(failure instanceof ChatTransportError)
      keep({ failedIn: CLIENT_ID, ...(isRefused && begin(note)) })
      failed = underWay
      if (!isWatched()) tellOfFailure(note, failure)
      throw failure
    } finally {
      store.setState({ recordingId: null })
    }
  }

  /** Resolves when the deployment has taken the message. A person may stop it, or remove its chat, before. */
  function submit(key: string, { id, request, uploaded }: NoteUnderWay): Promise<void> {
    const waiting = new AbortController()
    const outcome = new Promise<void>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason), { signal: waiting.signal })
      const unsubscribe = chat.store.subscribe(({ chatThreads }) => {
        if (!chatThreads.has(key)) reject(new DOMException('The chat was removed.', 'AbortError'))
      })
      waiting.signal.addEventListener('abort', unsubscribe)
      const isTaken =
        request &&
        chat.submitChat({
          key,
          text: request.text,
          title: request.title,
          reasoningEffort: request.reasoningEffort,
          idempotencyKey: id,
          attachments: [uploaded.summary, uploaded.transcript].flatMap((file) => file ?? []),
          delivery: { isKeptBySender: true, onAccepted: () => resolve(), onRejected: reject },
        })
      if (!isTaken) reject(new Error('The meeting Recording Summary could not be sent to Chat.'))
    })
    return outcome.finally(() => waiting.abort())
  }

  const tellOfChat = (note: MeetingNote, key: string) =>
    toast.success(`"${noteTitle(note)}" was sent to a new chat.`, {
      action: { label: 'View', onClick: () => void chat.openChatConversation(key) },
    })

  const tellOfFailure = (note: MeetingNote, failure: unknown) =>
    toast.error(`"${noteTitle(note)}" was not sent. ${formatLoomwellError(failure)}`, {
      duration: FAILURE_TOAST_MS,
      action: { label: 'View', onClick: () => openRecording(note.recordingId) },
    })

  return {
    store,
    async send(note, isWatched) {
      await left
      if (store.getState().recordingId !== null)
        throw new Error('A meeting note handoff is already in progress.')
      await deliver(again(failed, note) ?? begin(note), isWatched)
    },
    async resume() {
      const underWay = await left
      const isBusy = store.getState().recordingId !== null
      if (!underWay || underWay === failed || isBusy || signal.aborted) return
      await deliver(underWay, () => false).catch(() => undefined) // The person was told.
    },
  }
}

const begin = (note: MeetingNote): NoteUnderWay => ({
  id: uniqueId(),
  note,
  uploaded: {},
  request: undefined,
})

/** Goes on with what has failed, if the same is sent once more. Other recipients make it another message. */
function again(failed: NoteUnderWay | null, note: MeetingNote): NoteUnderWay | null {
  const textsOf = ({ recordingId, title, summary, transcript }: MeetingNote) =>
    JSON.stringify([recordingId, title, summary, transcript])
  if (!failed || textsOf(failed.note) !== textsOf(note)) return null
  const isSame = JSON.stringify(failed.note.recipients) === JSON.stringify(note.recipients)
  return isSame ? failed : { ...begin(note), uploaded: failed.uploaded }
}

const chatOf = (note: MeetingNote) => ({
  text: notePrompt(note),
  title: `Meeting Note: ${noteTitle(note)}`,
})

const isAborted = (failure: unknown) => failure instanceof Error && failure.name === 'AbortError'
