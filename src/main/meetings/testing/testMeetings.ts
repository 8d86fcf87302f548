import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createTestHost, type TestHost, type TestWindow } from '@loomwell/desktop-host/testing'
import type { ListedRecording, MeetingOverlayState, RecordingMetadata } from '@shared/bridge'
import type { SpeechEvent, SpeechRequestType } from '@shared/speechProtocol'
import type { TestClock } from '@shared/testing/testClock'
import { registerBridgeHandlers, type BridgeHandlers } from '../../ipc/bridgeHandlers'
import type { SpeechEngine } from '../../speech'
import { createListeners } from '../../speech/listeners'
import { createTestInstances, type TestInstances } from '../../testing/instances'
import { createDataFolder } from '../../testing/program'
import { createMeetings, type Meetings } from '..'

type Answer = (fields: Record<string, string>) => unknown

/** An engine that answers as the test says; without a word it agrees to everything. */
interface TestEngine {
  answers: Partial<Record<SpeechRequestType, Answer>>
  requests: SpeechRequestType[]
  tell(event: SpeechEvent): void
  /** Whatever it was doing is lost. */
  crash(): void
}

export interface TestMeetings extends Meetings {
  host: TestHost
  clock: TestClock
  instances: TestInstances
  engine: TestEngine
  dictation: { isCapturing: boolean; end(): void }
  folder: string
  mainWindow: TestWindow
  /** What a page of the main window asks for. */
  ask<T>(channel: string, ...args: unknown[]): Promise<T>
  /** What the meeting bar's page asks for. */
  press(channel: string, ...args: unknown[]): Promise<unknown>
  bar(): MeetingOverlayState
  list(): Promise<ListedRecording[]>
  /** The only recording there is. */
  recording(): Promise<ListedRecording>
  /** Puts a recording into its folder, as an earlier run of the program left it. */
  leave(recording: Partial<RecordingMetadata> & { id: string }, transcript?: string): void
  writeSound(id: string): void
  read(file: string): string
}

const AGREED: Partial<Record<SpeechRequestType, Answer>> = {
  'list-models': () => ({ models: [{ state: 'ready' }] }),
  'retranscribe-meeting-recording': () => ({ transcriptEmpty: false }),
  'stop-meeting-recording': () => ({ transcriptEmpty: false, pendingTranscription: false }),
}

function createTestEngine() {
  const events = createListeners<[SpeechEvent]>('test')
  const endings = createListeners<[]>('test')
  const lost = new Set<(error: Error) => void>()
  const engine: TestEngine = {
    answers: {},
    requests: [],
    tell: events.tell,
    crash() {
      for (const reject of lost) reject(new Error('transcription-core process exited'))
      lost.clear()
      endings.tell()
    },
  }
  const link = {
    sendRequest(type: SpeechRequestType, fields: Record<string, string> = {}) {
      engine.requests.push(type)
      return new Promise((resolve, reject) => {
        lost.add(reject)
        const answer = engine.answers[type] ?? AGREED[type]
        Promise.resolve(answer?.(fields) ?? null).then(resolve, reject)
      })
    },
    onSpeechEvent: events.add,
    onEngineEnded: endings.add,
    recycleTranscription: async () => engine.crash(),
    markTranscriptionStale() {},
    refreshStaleTranscription: async () => false,
    destroyTranscription() {},
  }
  return { engine, link: link as unknown as SpeechEngine }
}

/** Everything about meetings on a machine that the test plays, with or without what an earlier run left. */
export function createTestMeetings(earlier?: TestMeetings): TestMeetings {
  const host = createTestHost()
  const instances = earlier?.instances ?? createTestInstances()
  const { clock } = instances
  const folder = earlier?.folder ?? createDataFolder()
  const { engine, link } = createTestEngine()
  const dictationEnded = createListeners<[]>('test')
  const dictation = { isCapturing: false, end: dictationEnded.tell }
  const mainWindow = host.windows.create({ width: 800, height: 600 })
  const silent = () => {}
  const meetings = createMeetings({
    host,
    clock,
    dataDirectory: folder,
    instances,
    speech: {
      engine: link,
      dictation: {
        isDictationCapturing: () => dictation.isCapturing,
        onDictationSessionEnded: dictationEnded.add,
      },
      diagnostics: { lifecycle: silent, overlaySent: silent, overlayReceived: silent },
    },
    getMainWindow: () => mainWindow,
    openMeetingSummary: silent,
    openDictationSettings: () => host.log.record('openDictationSettings'),
  })
  registerBridgeHandlers(host.bridge, meetings.handlers as BridgeHandlers)
  meetings.recorder.start()

  const write = (path: string, content: string) => {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, content)
  }
  const ask = <T>(channel: string, ...args: unknown[]) =>
    mainWindow.request(channel, ...args) as Promise<T>
  const overlay = () => {
    const [first] = host.windows.overlays
    if (!first) throw new Error('There is no meeting bar.')
    return first
  }
  const test: TestMeetings = {
    ...meetings,
    host,
    clock,
    instances,
    engine,
    dictation,
    folder,
    mainWindow,
    ask,
    press: (channel, ...args) => overlay().window.request(channel, ...args),
    bar() {
      const states = host.windows.overlays.flatMap(({ window }) =>
        window.sent.filter(([channel]) => channel === 'meeting-overlay:state'),
      )
      return (states.at(-1)?.[1] as MeetingOverlayState | undefined) ?? { mode: 'hidden' }
    },
    list: () => ask('meetings:list'),
    async recording() {
      const [only, ...others] = await test.list()
      if (!only || others.length > 0) throw new Error(`There are ${others.length + 1} recordings.`)
      return only
    },
    leave(recording, transcript) {
      const path = join(folder, 'recordings', recording.id)
      const startedAt = '2026-01-05T08:00:00+00:00'
      const known = { title: 'Plug', startedAt, keepAudio: true, status: 'ready', ...recording }
      write(join(path, 'metadata.json'), JSON.stringify(known))
      if (transcript !== undefined) write(join(path, 'transcript.md'), transcript)
    },
    writeSound: (id) => write(join(folder, 'recordings', id, 'audio', 'mixed.wav'), 'RIFF'),
    read: (file) => readFileSync(join(folder, file), 'utf8'),
  }
  return test
}
