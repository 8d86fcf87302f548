/*
 * Tests the recordings library against a fake bridge, together with the small functions that word
 * times, summary states and action points. Most library tests open a recording or send an event,
 * then wait for the store, because the bridge answers asynchronously.
 */
import type {
  ActiveRecordingState,
  ListedRecording,
  RecordingStateEvent,
  RecordingSummaryState,
} from '@shared/bridge'
import { expect, it, vi } from 'vitest'
import { createPageMemory } from '@renderer/services/reading/pageMemory'
import { createRecordings, type RecordingsBridge } from './createRecordings'
import { formatTime, playerDuration } from './player/playerTimes'
import { formatRecordingDuration } from './recordingTimes'
import { parseActionPoints } from './summary/actionPoints'
import { canRetry, stateMessage } from './summary/summaryState'

const recording = (changes: Partial<ListedRecording> = {}): ListedRecording => ({
  id: '20260105-090000-abcdef',
  title: 'Stand-up',
  startedAt: '2026-01-05T09:00:00+00:00',
  keepAudio: true,
  status: 'ready',
  summary: { status: 'pending', revision: 1 },
  ...changes,
})
const { id } = recording()

/**
 * Passing the same memory to two calls imitates leaving the page and coming back.
 */
function openLibrary(memory = createPageMemory()) {
  let tell: (event: RecordingStateEvent) => void = () => {}
  const bridge = {
    list: vi.fn(async () => [recording()]),
    delete: vi.fn(async () => {}),
    getActive: vi.fn(async (): Promise<ActiveRecordingState | null> => null),
    readTranscript: vi.fn(async () => 'first'),
    readSummary: async () => 'Everything is fine.',
    readActionPoints: async () => null,
    getSummaryState: vi.fn(async (): Promise<RecordingSummaryState> => ({ status: 'pending' })),
    onRecordingsChanged: () => () => {},
    onRecordingState(listener: typeof tell) {
      tell = listener
      return () => {}
    },
  }
  // The fake has only the methods that these tests need, hence the cast.
  const library = createRecordings(bridge as unknown as RecordingsBridge, memory)
  return {
    bridge,
    library,
    state: library.store.getState,
    // Looks up `tell` at the time of the call: subscribing replaces it, and handing out the
    // variable itself would pass on the empty function.
    tell: (event: RecordingStateEvent) => tell(event),
  }
}

it('reads transcript and summary once, and again when they have changed', async () => {
  const { bridge, library, state } = openLibrary()
  library.open(recording())
  library.open(recording())
  await vi.waitFor(() => expect(state().transcripts[id]).toEqual({ text: 'first' }))
  expect(bridge.readTranscript).toHaveBeenCalledOnce()

  bridge.readTranscript.mockResolvedValue('second')
  bridge.getSummaryState.mockResolvedValue({ status: 'ready' })
  // Another status alone must not take the text off the screen. The new summary revision below is
  // what brings the second reading.
  library.open(recording({ status: 'transcribing' }))
  expect(state().transcripts[id]).toEqual({ text: 'first' })
  library.open(recording({ summary: { status: 'ready', revision: 2 } }))
  await vi.waitFor(() => expect(state().transcripts[id]).toEqual({ text: 'second' }))
  expect(state().summaries[id]).toMatchObject({
    isLoading: false,
    state: { status: 'ready' },
    summary: 'Everything is fine.',
  })
})

it('keeps a summary on screen that cannot be read again', async () => {
  const { bridge, library, state } = openLibrary()
  bridge.getSummaryState.mockResolvedValueOnce({ status: 'ready' })
  library.open(recording({ summary: { status: 'ready' } }))
  await vi.waitFor(() => expect(state().summaries[id]?.summary).toBeTruthy())
  // Revision 2 makes the library ask again, and this time the question fails. The reason shows up
  // as the message of a stale state, beside the old text.
  bridge.getSummaryState.mockRejectedValue(new Error('The disk is gone.'))
  library.open(recording({ summary: { status: 'ready', revision: 2 } }))
  await vi.waitFor(() =>
    expect(state().summaries[id]).toMatchObject({
      state: { status: 'stale', message: 'The disk is gone.' },
      summary: 'Everything is fine.',
    }),
  )
})

it('believes what it hears of a recording more than an earlier question', async () => {
  const { library, state, tell } = openLibrary()
  library.start()
  // Told before `getActive` has answered null; that late answer must not wipe out the running
  // recording.
  tell({ recordingId: id, status: 'recording' })
  await vi.waitFor(() => expect(state().recordings).toHaveLength(1))
  expect(state().active).toEqual({ recordingId: id, status: 'recording' })
  expect(await library.remove(id)).toBe(false)
  // News of another recording leaves the active one alone, whereas "transcribing" for the same id
  // ends it.
  tell({ recordingId: 'another', status: 'idle' })
  expect(state().active).not.toBeNull()
  tell({ recordingId: id, status: 'transcribing' })
  expect(state().active).toBeNull()
})

it('learns of a running recording though another one has just been read', async () => {
  const { bridge, library, state, tell } = openLibrary()
  const active = { recordingId: id, status: 'recording' } as const
  bridge.getActive.mockResolvedValue(active)
  library.start()
  // The counterpart to the test above: an event about another recording must not make the library
  // discard the answer of `getActive`.
  tell({ recordingId: 'another', status: 'idle' })
  await vi.waitFor(() => expect(state().active).toEqual(active))
})

it('is back at once with what was open, but not with what is being deleted', async () => {
  const memory = createPageMemory()
  const { bridge, library, state } = openLibrary(memory)
  bridge.list.mockResolvedValue([recording(), recording({ id: 'other' })])
  const leave = library.start()
  library.open(recording())
  await vi.waitFor(() => expect(state().transcripts[id]).toEqual({ text: 'first' }))
  await vi.waitFor(() => expect(state().recordings).toHaveLength(2))
  // Never settles, so the deletion is still under way when the page is left.
  bridge.delete.mockReturnValue(new Promise(() => {}))
  void library.remove('other')
  leave()
  // The second library is not started, so what it shows can only come from the memory.
  expect(openLibrary(memory).state()).toMatchObject({
    recordings: [{ id }],
    transcripts: { [id]: { text: 'first' } },
    removing: [],
  })
})

it('counts action points as the program does', () => {
  // The index runs on across owners, and only lines with a box and a text get one. "- [ ]" has no
  // text and "-[ ]Ask" lacks the spaces, so both stay plain text; the empty line yields nothing.
  const points = parseActionPoints(
    '@Me\n\n* [X] Call\n[ ] Write\n- [ ]\n-[ ]Ask\n@Them\n  - [ ] Send',
  )
  expect(points.map((line) => ('index' in line ? [line.index, line.text] : line.kind))).toEqual([
    'owner',
    [0, 'Call'],
    [1, 'Write'],
    'text',
    'text',
    'owner',
    [2, 'Send'],
  ])
})

// Each row gives a state, its message and whether a retry is offered. A pending state ignores its
// own message, while a stale one shows it. Stale allows a retry unless regeneration is running or
// the result was not meaningful.
it.each<[Partial<RecordingSummaryState>, string, boolean]>([
  [{}, 'Summary is not available yet.', false],
  [{ status: 'pending', message: 'x' }, 'Summary is being generated.', false],
  [{ status: 'blocked' }, 'Summary is waiting for the Deployment session.', false],
  [{ status: 'stale', message: 'Regenerating summary…' }, 'Regenerating summary…', false],
  [{ status: 'stale', message: 'Too long' }, 'Too long', true],
  [{ status: 'stale', message: 'No use', result: 'not_meaningful' }, 'No use', false],
  [{ status: 'failed' }, 'Could not retrieve the Recording Summary.', true],
])('says of the summary %j: %s', (state, message, hasRetry) =>
  expect([stateMessage(state), canRetry(state)]).toEqual([message, hasRetry]),
)

it('words times', () => {
  // 42.4 s round down to 42, and 59.5 min round up to a full hour.
  expect([42_400, 3_570_000, 3_900_000, undefined].map(formatRecordingDuration)).toEqual([
    '42 sec',
    '1 hr 00 min',
    '1 hr 05 min',
    '—',
  ])
  // The player's clock cuts fractions off instead, and 4500 s stay 75 minutes.
  expect([5.9, 750, 4500, NaN].map(formatTime)).toEqual(['0:05', '12:30', '75:00', '0:00'])
  // A length from the element wins if it is finite and positive: 80 beats 90, NaN gives way to
  // 90,000 ms, and Infinity with nothing to fall back on gives 0.
  expect([
    playerDuration(NaN, 90_000),
    playerDuration(80, 90_000),
    playerDuration(Infinity),
  ]).toEqual([90, 80, 0])
})
