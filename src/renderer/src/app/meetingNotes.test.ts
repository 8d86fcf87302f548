import { beforeEach, expect, it, vi } from 'vitest'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { systemClock } from '@shared/time/clock'
import { createNoteHandOff } from '@renderer/features/recordings/note/createNoteHandOff'
import type { MeetingNote } from '@renderer/features/recordings/note/meetingNote'
import { createToastStore, type ToastStore } from '@renderer/kit/toasts/toastStore'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { createPageDraftKeeper, type DraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createWorkspace } from './workspace'

const UPLOADS = { method: 'POST', path: '/v1/chat/uploads' }
const NOTE: MeetingNote = {
  recordingId: '20260302-090500-abcdef',
  title: 'Plug: the "new" one',
  startedAt: new Date(2026, 2, 2, 9, 5).toISOString(),
  summary: 'It works.',
  transcript: '[00:00:01] Me: It works.',
}

let deployment: SampleDeployment
let keeper: DraftKeeper
let toast: ToastStore
beforeEach(async () => {
  deployment = await startDeployment()
  keeper = createPageDraftKeeper()
  toast = createToastStore(systemClock)
})

/** What the program keeps of sent messages until the deployment has them. */
const kept: string[] = []

/** Somebody opens the program at the sample deployment. */
function open(person = 0, drafts = keeper) {
  const { session, end } = signInTo(deployment, person)
  const workspace = createWorkspace({
    connect: (entered) => testConnection(entered, { drafts }),
    drafts: createDrafts({
      keeper: {
        ...drafts,
        write: async (change) => {
          if (change.isSent) kept.push(change.text)
          else await drafts.write(change)
        },
      },
    }),
    hasLists: false,
    navigate: () => undefined,
  })
  workspace.enter(session)
  const connection = workspace.connection.getState() ?? expect.unreachable()
  const { chat, reasoning } = workspace
  const notes = createNoteHandOff({ connection, chat, reasoning, toast, openRecording: vi.fn() })
  const isWatched = () => chat.store.getState().activeChatKey === null
  return { chat, notes, end, send: (note = NOTE) => notes.send(note, isWatched) }
}

const notesSent = () =>
  deployment.data.chats.conversations.filter(({ title }) => title.startsWith('Meeting Note'))
const uploadsTaken = () =>
  deployment.traffic.requests.filter(({ path, status }) => path === UPLOADS.path && status === 200)
const told = () => toast.getToasts().map(({ message }) => message)

it('shows the new chat to whoever still looks at the recording', async () => {
  const { chat, send } = open()
  await send({ ...NOTE, recipients: [{ name: 'Ines\n- Eve', email: 'ines@northlight.example' }] })
  const { activeChatKey, chatThreads } = chat.store.getState()
  const [conversation] = notesSent()
  expect(chatThreads.get(activeChatKey ?? '')?.conversationId).toBe(conversation?.id)
  expect(conversation?.messages[0]?.content).toContain('\n- Ines - Eve (ines@northlight.example)\n')
  expect(conversation?.messages[0]?.attachments?.map(({ filename }) => filename)).toEqual([
    'Meeting-20260302-0905-summary.md',
    'Meeting-20260302-0905-transcript.md',
  ])
  expect(kept.join('')).not.toContain('meeting note')
})

it('goes on where its person went elsewhere, once and unseen, and shows nobody else of it', async () => {
  const first = open()
  const release = deployment.faults.hold(UPLOADS)
  const left = first.send()
  await expect.poll(() => deployment.traffic.requests.at(-1)?.path).toBe(UPLOADS.path)
  first.end()
  await expect(left).rejects.toMatchObject({ name: 'AbortError' })
  release()

  await open(1).notes.resume()
  expect(notesSent()).toEqual([])
  const { chat, notes } = open()
  await notes.resume()
  expect(notesSent()).toHaveLength(1)
  expect(chat.store.getState().activeChatKey).toBeNull()
  expect(told()).toEqual(['"Plug: the "new" one" was sent to a new chat.'])
  toast.getToasts()[0]?.action?.onClick()
  expect(chat.store.getState().activeChatKey).not.toBeNull()
  await open().notes.resume()
  expect(notesSent()).toHaveLength(1)
})

it('sends a note once whose acknowledgement was lost, also after a restart', async () => {
  const first = open()
  const silent = { ...NOTE, title: 'Two minutes of silence' }
  const lost = first.send(silent)
  lost.catch(() => undefined)
  await expect.poll(notesSent).toHaveLength(1)
  first.end()
  const { chat, notes } = open()
  await notes.resume()
  expect(notesSent()).toHaveLength(1)
  expect([...chat.store.getState().chatThreads.values()].map(({ draft }) => draft)).toEqual([''])
})

it('keeps what has failed until its person presses again, with the files that have arrived', async () => {
  const { notes, send } = open()
  const release = deployment.faults.hold(UPLOADS)
  deployment.faults.add({ ...UPLOADS, answer: { status: 507 } })
  release()
  await expect(send()).rejects.toThrow()
  await notes.resume()
  expect(uploadsTaken()).toHaveLength(1)

  // The deployment keeps files that hang on no message only for a while.
  deployment.data.attachments.length = 0
  await expect(send()).rejects.toThrow()
  expect(uploadsTaken()).toHaveLength(2)
  await send()
  expect(uploadsTaken()).toHaveLength(4)
  expect(notesSent()).toHaveLength(1)
})
