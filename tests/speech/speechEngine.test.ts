/*
 * Drives the built speech engine through its requests, with real sound from a simulated desktop,
 * and checks its events, its files and the sources it records. The sound server is shared by all
 * tests, while each test gets a new engine, folder and event list. The helpers read the transcript
 * from the meeting's folder and compare it loosely with what was spoken. A test that reads it
 * through textOf must call recording first, since that sets the start time.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { openDoor } from '@main/speech/door'
import {
  createRecordingDiagnostics,
  createSpeechEngine,
  type SpeechEngine,
} from '@main/speech/engine'
import type { SpeechEvent } from '@shared/speechProtocol'
import { systemClock } from '@shared/time/clock'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { startModelServer } from './modelServer'
import { isRecorded, recordedSources, startSoundServer, type SoundServer } from './soundServer'
import { sing } from './toneModel'

const MINE = 'we will meet again on monday'
const THEIRS = 'the report is ready for friday'
const ID = '20261223-094501-0a1b2c'
/**
 * Splits a line such as "[00:00:03] me: hello" into time, speaker and text.
 */
const LINE = /^\[(.+?)\] (.+?): (.+)$/

let sound: SoundServer
let folder: string
let engine: SpeechEngine
let events: SpeechEvent[]
/** When the recording that a test makes began. */
let begunAt: number

beforeAll(async () => {
  sound = await startSoundServer()
})
afterAll(() => sound.stop())

beforeEach(() => {
  for (const each of ['log', 'error'] as const) vi.spyOn(console, each).mockReturnValue()
  folder = mkdtempSync(join(tmpdir(), 'speech-'))
  // A copy for the callback below: folder is reassigned before each test, and a late call from an
  // older engine must not write into the next test's folder.
  const own = folder
  const program = fileURLToPath(new URL('../../dist/main/transcription-core', import.meta.url))
  engine = createSpeechEngine({
    locate: () => program,
    modelDirectory: join(folder, 'models'),
    diagnostics: createRecordingDiagnostics(() => join(own, 'diagnostics'), systemClock),
    choices: new Map(),
    clock: systemClock,
  })
  events = []
  engine.onSpeechEvent((event) => events.push(event))
})
afterEach(() => {
  // The engine goes first, so that it no longer writes into the folder when that is removed.
  engine.destroyTranscription()
  delete process.env.LOOMWELL_SPEECH_CATALOG
  rmSync(folder, { recursive: true, force: true })
})

const eventsOf = <Name extends SpeechEvent['event']>(name: Name) =>
  events.filter((event): event is Extract<SpeechEvent, { event: Name }> => event.event === name)

const recording = () => {
  // textOf measures the age of the recording from here, so this must run before the start request.
  begunAt = performance.now()
  const dir = join(folder, ID)
  mkdirSync(dir)
  return { recordingId: ID, dir }
}
/** As if the disk were full when a file of the engine gets this long. */
function limitFiles(bytes: number | 'unlimited') {
  // The process id comes from the engine's own diagnostics, so the engine must have started and
  // logged it before a limit can be set.
  const records = readFileSync(join(folder, 'diagnostics/recording.jsonl'), 'utf8')
  const [, pid = ''] = /"sidecarPid":(\d+)/.exec(records) ?? []
  // The colon after the number sets only the soft limit. The hard limit stays as it was, which
  // lets a later call raise the soft one to unlimited again.
  execFileSync('prlimit', ['--pid', pid, `--fsize=${bytes}:`])
}
const transcript = (dir: string) =>
  readFileSync(join(dir, 'transcript.md'), 'utf8').trim().split('\n')

/** The share of the words that were understood. The recogniser mishears one now and then. */
const wordsHeard = (text: string, said: string) => {
  // Order and repetition do not matter, but a word must match exactly. MINE and THEIRS have six
  // words each, so five heard give 0.83 and pass the 0.7 asked for below, while four give 0.67 and
  // fail.
  const heard = new Set(text.split(' '))
  const words = said.split(' ')
  return words.filter((word) => heard.has(word)).length / words.length
}

/** What a speaker said by now, according to the transcript. */
function textOf(speaker: string, dir: string): string {
  const lines = transcript(dir).flatMap((line) => {
    // A line that is not speech, such as a heading, leaves name undefined and is dropped.
    const [, time, name, text] = LINE.exec(line) ?? []
    // Reading the time as one on the first day of 1970 turns it into milliseconds since the start:
    // 00:00:03 becomes 3000.
    return name === speaker ? [{ at: Date.parse(`1970-01-01T${time}Z`), text }] : []
  })
  const age = performance.now() - begunAt
  // No line may be stamped later than the time that has passed since the recording began.
  expect(lines.filter(({ at }) => at > age)).toEqual([])
  return lines.map(({ text }) => text).join(' ')
}

function expectBothSides(dir: string) {
  expect(wordsHeard(textOf('me', dir), MINE)).toBeGreaterThan(0.7)
  expect(wordsHeard(textOf('them', dir), THEIRS)).toBeGreaterThan(0.7)
}

/** Both speak at once. */
const talk = () => Promise.all([sound.speak('microphone', MINE), sound.speak('speaker', THEIRS)])

it('shows words while they are spoken, and hands over the text', async () => {
  await engine.sendRequest('preload')
  await engine.sendRequest('start-recording', { partialMode: 'calendar', sessionId: 'page' })
  await sound.speak('microphone', MINE)
  const first = { sessionId: 'page', generation: 1, revision: 1 }
  // A busy machine is still reading the first words when the last one is said.
  await eventually(() => expect(eventsOf('partial')[0]).toMatchObject(first), TRANSCRIPTION_MS)
  // With this delivery the text comes back in the reply, which is why no text event may appear at
  // the end of the test.
  const { text } = await engine.sendRequest('stop-recording', { delivery: 'response' })
  expect(wordsHeard(text, MINE)).toBeGreaterThan(0.7)
  // Without any level event the maximum is -Infinity, so this also fails when none arrived.
  expect(Math.max(...eventsOf('audio-level').map(({ rms }) => rms))).toBeGreaterThan(0.02)
  expect(eventsOf('text')).toEqual([])
})

it('writes down both sides of a meeting, and keeps no sound that nobody wants', async () => {
  const meeting = recording()
  await engine.sendRequest('start-meeting-recording', { ...meeting, keepAudio: false })
  await talk()
  const result = await engine.sendRequest('stop-meeting-recording', meeting)
  expect(result.transcriptEmpty).toBe(false)
  const states = () => eventsOf('meeting-recording-state')
  expect(states()[0]).toMatchObject({ systemAudio: 'ok' })
  // A busy machine is still reading when the recording has stopped.
  if (result.pendingTranscription) {
    // The stop request may return before the last words are written, so the transcript is read
    // only after the state turns idle.
    await eventually(
      () => expect(states().at(-1)).toMatchObject({ status: 'idle' }),
      TRANSCRIPTION_MS,
    )
  }
  expectBothSides(meeting.dir)
  expect(existsSync(join(meeting.dir, 'audio'))).toBe(false)
})

it('loses no word of a meeting in which the engine was killed', async () => {
  const meeting = recording()
  await engine.sendRequest('start-meeting-recording', { ...meeting, keepAudio: true })
  await talk()
  // Sound that is still on its way would be lost with the engine.
  await eventually(() => expectBothSides(meeting.dir), TRANSCRIPTION_MS)
  await engine.recycleTranscription()
  // With the old transcript gone, the words found next can only come from the new transcription.
  rmSync(join(meeting.dir, 'transcript.md'))
  await engine.sendRequest('retranscribe-meeting-recording', meeting)
  expectBothSides(meeting.dir)
  // One side's sound file serves as an import. It has no known sides, so its lines are expected
  // under the name Speaker.
  const sourcePath = join(meeting.dir, 'audio/me.wav')
  const copy = { recordingId: 'copy', dir: join(folder, 'copy'), sourcePath }
  const { durationMs } = await engine.sendRequest('import-meeting-recording', copy)
  expect(durationMs).toBeGreaterThan(1500)
  expect(wordsHeard(textOf('Speaker', copy.dir), MINE)).toBeGreaterThan(0.7)
})

it('keeps what was said until the disk was full, and goes on', async () => {
  const ended = vi.fn()
  engine.onEngineEnded(ended)
  const meeting = recording()
  await engine.sendRequest('start-meeting-recording', { ...meeting, keepAudio: true })
  await talk()
  // Both sound files are already longer than this, so the next write to them fails.
  limitFiles(10_000)
  await vi.waitFor(() => expect(eventsOf('meeting-recording-state')).toHaveLength(1))
  // The reply shows two things: the engine still answers, and it no longer holds a recording.
  expect(await engine.sendRequest('get-state')).toMatchObject({ recordingId: null })
  expect(eventsOf('meeting-recording-state')).toMatchObject([
    { status: 'error', message: 'The disk is full.' },
  ])
  expect(ended).not.toHaveBeenCalled()
  // More than a second of each side.
  for (const side of ['me', 'them']) {
    // A second of 16-bit mono sound at 16 000 samples takes 32 000 bytes. That is more than the
    // limit set above, so this sound was written before the limit and has survived the error.
    expect(statSync(join(meeting.dir, 'audio', `${side}.wav`)).size).toBeGreaterThan(32_000)
  }
})

it('downloads a model over a bad line, and uses it', async () => {
  const server = await startModelServer()
  process.env.LOOMWELL_SPEECH_CATALOG = server.catalog
  const tones = { modelId: 'tones', door: await openDoor() }
  try {
    await engine.sendRequest('download-model', tones)
    // The first connection asks for the whole model. The second must continue from a position of
    // at least three digits, not start again at 0.
    expect(server.ranges).toEqual([undefined, expect.stringMatching(/^bytes=\d{3,}-$/)])
    expect(eventsOf('download-progress').at(-1)).toMatchObject({ overallProgress: 1 })
    const { models } = await engine.sendRequest('list-models')
    expect(models[0]).toMatchObject({ id: 'tones', state: 'ready' })

    await engine.sendRequest('set-selected-model', { modelId: 'tones' })
    await engine.sendRequest('start-recording')
    await sound.playRaw('microphone', sing('send notes before friday'))
    await engine.sendRequest('stop-recording')
    // Stopped without a delivery, the recording hands its text over as an event. Tones leave no
    // room for mishearing, so the match is exact.
    expect(eventsOf('text')).toEqual([{ event: 'text', text: 'send notes before friday' }])

    // The model must be gone before the next request, or there would be nothing to download.
    await engine.sendRequest('delete-model', { modelId: 'tones' })
    // The weights alone take 80 × 9 × 4 = 2880 bytes, so the model cannot be written within this
    // limit.
    limitFiles(100)
    await expect(engine.sendRequest('download-model', tones)).rejects.toThrow(
      'The speech model cannot be saved.',
    )
    limitFiles('unlimited')
    server.damage()
    await expect(engine.sendRequest('download-model', tones)).rejects.toThrow(
      'The download was damaged. Try again.',
    )
  } finally {
    server.stop()
  }
})

it('records the chosen headset as soon as it is plugged in, however often that happens', async () => {
  // The device is chosen while it does not exist yet; the recording has to begin without it and
  // change over later.
  await engine.sendRequest('set-input-device', { deviceId: 'headset' })
  const meeting = recording()
  await engine.sendRequest('start-meeting-recording', { ...meeting, keepAudio: true })
  const isUsed = () => isRecorded('headset')
  expect(await isUsed()).toBe(false)
  const unplug = await sound.plugIn('headset')
  await vi.waitUntil(isUsed)
  await unplug()
  await vi.waitUntil(async () => !(await isUsed()))
  // The second round shows that the engine still watches for the headset after it has lost it
  // once.
  const takeAway = await sound.plugIn('headset')
  await vi.waitUntil(isUsed)
  await engine.sendRequest('stop-meeting-recording', meeting)
  await takeAway()
})

it('records both sides again when the only microphone was away, and only the others meanwhile', async () => {
  const meeting = recording()
  await engine.sendRequest('start-meeting-recording', { ...meeting, keepAudio: true })
  // recordedSources sorts the names, so this order is fixed.
  const bothSides = ['mic', 'speaker.monitor']
  await vi.waitFor(async () => expect(await recordedSources()).toEqual(bothSides))
  const plugIn = await sound.unplugMicrophone()
  await sound.speak('speaker', THEIRS)
  await plugIn()
  await vi.waitFor(async () => expect(await recordedSources()).toEqual(bothSides))
  // The sources could be right for a moment and then move again, so they are checked once more
  // after half a second.
  await sleep(500)
  expect(await recordedSources()).toEqual(bothSides)
  await engine.sendRequest('stop-meeting-recording', meeting)
  // The file may not exist yet, in which case reading throws and is tried again.
  const transcript = await eventually(() =>
    readFileSync(join(meeting.dir, 'transcript.md'), 'utf8'),
  )
  expect(transcript).toMatch(/them: .*(report|ready|friday)/)
  // While the microphone was away, its recording must not have taken in the speaker's sound and
  // written it down as "me".
  expect(transcript).not.toMatch(/me: .*(report|ready|friday)/)
})

it('notices when another program uses the microphone, but not itself', async () => {
  await engine.sendRequest('set-meeting-detection', { enabled: true })
  // The engine now uses the microphone itself, which must not produce a signal.
  await engine.sendRequest('start-recording')
  const stopListening = sound.listenAs('Video call')
  await vi.waitFor(() => expect(eventsOf('meeting-signal')).toHaveLength(1))
  stopListening()
  await vi.waitFor(() => expect(eventsOf('meeting-signal')).toHaveLength(2))
  // Leaves time for a surplus signal to arrive; the comparison below also fails when the list is
  // longer than two.
  await sleep(50)
  expect(eventsOf('meeting-signal')).toMatchObject([
    { kind: 'mic-active', app: 'Video call' },
    { kind: 'mic-inactive', app: 'Video call' },
  ])
})
