import type {
  ActiveRecordingState,
  ListedRecording,
  LoomwellBridge,
  RecordingSummaryState,
} from '@shared/bridge'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { localValues, type StoredValues } from '@renderer/kit/lib/storedValues'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { PageMemory } from '@renderer/services/reading/pageMemory'
import { followActiveRecording } from './activeRecording'
import { forgetSpeakers } from './transcript/speakers'

export type RecordingsBridge = LoomwellBridge['meetings']

/** What has been read of a recording's transcript. */
export interface TranscriptReading {
  /** Undefined until it has been read. */
  text?: string
  error?: string
}

export interface SummaryReading {
  isLoading: boolean
  state?: RecordingSummaryState
  summary: string
  actionPoints: string
}

export interface RecordingsState {
  /** Null until they have been read. */
  readonly recordings: readonly ListedRecording[] | null
  /** False while they are those of the last visit. */
  readonly isRead: boolean
  readonly listError: string
  /** The running recording. */
  readonly active: ActiveRecordingState | null
  /** Being deleted, which may wait for the engine and for a deployment. */
  readonly removing: readonly string[]
  readonly isDetecting: boolean
  readonly isImporting: boolean
  /** Shown under the heading of the list. */
  readonly recordError: string
  /** Shown in the open recording. */
  readonly detailError: string
  readonly retranscribing: string | null
  readonly transcripts: Readonly<Record<string, TranscriptReading>>
  readonly summaries: Readonly<Record<string, SummaryReading>>
}

const AT_FIRST: RecordingsState = {
  recordings: null,
  isRead: false,
  listError: '',
  active: null,
  removing: [],
  isDetecting: false,
  isImporting: false,
  recordError: '',
  detailError: '',
  retranscribing: null,
  transcripts: {},
  summaries: {},
}
/** A web page has none, and makes none. */
export const WITHOUT_RECORDINGS: RecordingsState = { ...AT_FIRST, recordings: [] }

/** The recordings of this machine, as long as their page is open. The main process owns them. */
export interface Recordings {
  readonly store: ReadableStore<RecordingsState>
  /** Reads the list now and after each change. Returns a function that ends this. */
  start(): () => void
  readSettings(): Promise<void>
  /** Reads what the page shows of a recording, if it is not there yet or has changed. */
  open(recording: ListedRecording): void
  toggleRecording(): Promise<void>
  /** Returns the new recording's id, or null. */
  importAudio(): Promise<string | null>
  /** Returns whether it is gone. */
  remove(recordingId: string): Promise<boolean>
  /** Fails with the reason. */
  rename(recordingId: string, title: string): Promise<void>
  retranscribe(recordingId: string): Promise<void>
  retrySummary(recordingId: string): Promise<void>
  checkAction(recordingId: string, index: number, isDone: boolean): Promise<void>
}

const REMEMBERED = 'recordings'
type Remembered = Pick<RecordingsState, 'recordings' | 'transcripts' | 'summaries'>

export function createRecordings(
  meetings: RecordingsBridge,
  memory?: PageMemory,
  values: StoredValues = localValues,
): Recordings {
  const store = createStore<RecordingsState>()(() => ({
    ...AT_FIRST,
    ...memory?.recall<Remembered>(REMEMBERED),
  }))
  const { getState, setState } = store
  /** Which version of a transcript or summary was read last, or is being read. */
  const readVersions = new Map<string, string>()
  let openedId = ''

  const setTranscript = (id: string, reading: TranscriptReading) =>
    setState(({ transcripts }) => ({ transcripts: { ...transcripts, [id]: reading } }))
  const setSummary = (id: string, reading: SummaryReading) =>
    setState(({ summaries }) => ({ summaries: { ...summaries, [id]: reading } }))

  let listReads = 0
  async function readList() {
    const own = ++listReads
    try {
      const recordings = await meetings.list()
      if (own === listReads) setState({ recordings, isRead: true, listError: '' })
    } catch (failure) {
      const listError = failureMessage(failure, 'The recordings could not be read.')
      if (own === listReads) setState({ listError })
    }
  }

  /** Runs an action and shows its failure in one of the two error lines. */
  async function attempt(
    line: 'recordError' | 'detailError',
    failed: string,
    run: () => Promise<unknown>,
  ): Promise<boolean> {
    setState({ [line]: '' })
    try {
      await run()
      return true
    } catch (failure) {
      setState({ [line]: failureMessage(failure, failed) })
      return false
    }
  }

  /** Reads a text only if its version is new. The old text stays on screen meanwhile. */
  function readOnce(kind: string, id: string, version: string, read: () => Promise<() => void>) {
    const key = `${kind} ${id}`
    if (readVersions.get(key) === version) return
    readVersions.set(key, version)
    void read().then((show) => {
      if (readVersions.get(key) === version) show()
    })
  }

  async function readTranscript({ id, status }: ListedRecording) {
    try {
      const text = await meetings.readTranscript(id)
      return () => setTranscript(id, { text })
    } catch (failure) {
      // A recording that failed may have no transcript, and says so itself.
      const error = status === 'error' ? '' : failureMessage(failure, 'The transcript is missing.')
      return () => setTranscript(id, { error })
    }
  }

  async function readSummary({ id, summary: listed }: ListedRecording) {
    const before = getState().summaries[id]
    if (!before) setSummary(id, { isLoading: true, state: listed, summary: '', actionPoints: '' })
    try {
      const state = await meetings.getSummaryState(id)
      const hasText = state.hasPreviousSummary || ['ready', 'stale'].includes(state.status)
      const [summary, actionPoints] = hasText
        ? await Promise.all([meetings.readSummary(id), meetings.readActionPoints(id)])
        : []
      const texts = { summary: summary ?? '', actionPoints: actionPoints ?? '' }
      return () => setSummary(id, { isLoading: false, state, ...texts })
    } catch (failure) {
      const message = failureMessage(failure, 'Could not retrieve the Recording Summary.')
      const state: RecordingSummaryState = before?.summary
        ? { ...listed, status: 'stale', message, hasPreviousSummary: true }
        : { status: 'failed', message }
      const texts = { summary: before?.summary ?? '', actionPoints: before?.actionPoints ?? '' }
      return () => setSummary(id, { isLoading: false, state, ...texts })
    }
  }

  /** For the next visit: the list, and the texts of the recording that was open. */
  function keep() {
    const { recordings, removing, transcripts, summaries } = getState()
    if (!recordings || !memory) return
    const only = <Text>(texts: Readonly<Record<string, Text>>) =>
      Object.fromEntries(Object.entries(texts).filter(([id]) => id === openedId))
    const kept: Remembered = {
      recordings: recordings.filter(({ id }) => !removing.includes(id)),
      transcripts: only(transcripts),
      summaries: only(summaries),
    }
    memory.keep(REMEMBERED, kept, memory.revision())
  }

  return {
    store,

    start() {
      const endings = [
        meetings.onRecordingsChanged(() => void readList()),
        followActiveRecording(meetings, (active) => {
          setState({ active })
          void readList()
        }),
      ]
      void readList()
      return () => {
        endings.forEach((end) => end())
        keep()
      }
    },

    async readSettings() {
      const settings = await meetings.getSettings().catch(() => null)
      if (settings) setState({ isDetecting: settings.detectionEnabled })
    },

    open(recording) {
      const { id, status, summary } = recording
      openedId = id
      readOnce('summary', id, JSON.stringify([status, summary]), () => readSummary(recording))
      // The new transcript is read when it is complete.
      if (status === 'transcribing') readVersions.delete(`transcript ${id}`)
      else if (status !== 'recording')
        readOnce('transcript', id, status, () => readTranscript(recording))
    },

    async toggleRecording() {
      const { active } = getState()
      if (active?.status === 'finalizing') return
      await (active
        ? attempt('recordError', 'The recording could not be stopped.', meetings.stop)
        : attempt('recordError', 'The recording could not be started.', meetings.start))
    },

    async importAudio() {
      let id: string | null = null
      if (getState().isImporting) return null
      setState({ isImporting: true })
      await attempt('recordError', 'The audio file could not be transcribed.', async () => {
        id = await meetings.importAudio()
      })
      await readList()
      setState({ isImporting: false })
      return id
    },

    async remove(id) {
      const { active, removing: others } = getState()
      if (active?.recordingId === id || others.includes(id)) return false
      setState({ removing: [...others, id] })
      const isGone = await attempt('detailError', 'The recording could not be deleted.', () =>
        meetings.delete(id),
      )
      if (isGone) {
        forgetSpeakers(id, values)
        await readList()
      }
      setState(({ removing }) => ({ removing: removing.filter((each) => each !== id) }))
      return isGone
    },

    async rename(id, title) {
      await meetings.rename(id, title)
      setState(({ recordings }) => ({
        recordings:
          recordings?.map((recording) =>
            recording.id === id ? { ...recording, title, titleEditedByUser: true } : recording,
          ) ?? null,
      }))
    },

    async retranscribe(id) {
      setState({ retranscribing: id })
      await attempt('detailError', 'The recording could not be transcribed.', async () => {
        await meetings.retranscribe(id)
        readVersions.delete(`transcript ${id}`)
      })
      if (getState().retranscribing === id) setState({ retranscribing: null })
      await readList()
    },

    async retrySummary(id) {
      await attempt('detailError', 'Could not retrieve the Recording Summary.', () =>
        meetings.retrySummary(id),
      )
      readVersions.delete(`summary ${id}`)
      await readList()
    },

    async checkAction(id, index, isDone) {
      await attempt('detailError', 'The action point could not be changed.', async () => {
        const actionPoints = await meetings.setActionPointChecked(id, index, isDone)
        const shown = getState().summaries[id]
        if (shown) setSummary(id, { ...shown, actionPoints })
      })
    },
  }
}
