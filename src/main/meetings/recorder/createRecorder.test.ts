import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { SpeechEngineError } from '../../speech'
import { messageOf } from '../recordings/words'
import { createTestMeetings, type TestMeetings } from '../testing/testMeetings'

let test: TestMeetings
beforeEach(() => {
  for (const each of ['log', 'warn', 'error'] as const) vi.spyOn(console, each).mockReturnValue()
  test = createTestMeetings()
})

const start = () => test.ask('meetings:start')
const stop = () => test.ask('meetings:stop')
const signal = (kind: 'mic-active' | 'mic-inactive', app = 'Calls') =>
  test.engine.tell({ event: 'meeting-signal', kind, app })
const idle = (recordingId: string) =>
  test.engine.tell({ event: 'meeting-recording-state', recordingId, status: 'idle' })
const never = () => new Promise(() => undefined)
const readLater = () => ({ transcriptEmpty: false, pendingTranscription: true })
const detect = () => test.ask('meetings:set-settings', { detectionEnabled: true })

it('shows that it records before the microphone comes on, until the recording is written', async () => {
  test.engine.answers['start-meeting-recording'] = () => {
    expect(test.mainWindow.sent).toContainEqual([
      'meetings:recording-state',
      { recordingId: expect.any(String), status: 'recording' },
    ])
    expect(test.host.windows.overlays).toHaveLength(1)
  }
  await start()
  const { id, title } = await test.recording()
  expect(title).toMatch(/^Recording 5 Jan 2026, \d\d:00$/)
  expect(test.bar()).toMatchObject({ mode: 'recording', recordingId: id, micStatus: 'starting' })
  await start()
  await test.clock.advance(60_000)
  await stop()
  expect(test.bar()).toEqual({ mode: 'ready', recordingId: id })
  expect(await test.recording()).toMatchObject({ status: 'ready', durationMs: 60_000 })
  const { log } = test.host
  expect(log.of('power.letSleep')).toEqual(log.of('power.keepAwake'))
})

it('ends a recording with its meeting only when a person took it from the question', async () => {
  await detect()
  signal('mic-active')
  await test.clock.advance(0)
  signal('mic-active', 'Notes')
  await test.clock.advance(0)
  expect(test.bar()).toEqual({ mode: 'prompt', app: 'Calls' })
  await test.press('meetings:start')
  await test.clock.advance(800)
  signal('mic-active', 'Notes')
  signal('mic-inactive')
  await test.clock.advance(60_000)
  expect(test.recorder.isRecordingOrFinalizing()).toBe(true)
  signal('mic-inactive', 'Notes')
  await test.clock.advance(15_000)
  // The person is muted, and the others go on.
  test.engine.tell({ event: 'audio-level', rms: 0, systemRms: 0.1, micCallbacks: 1 })
  await test.clock.advance(19_000)
  expect(test.recorder.isRecordingOrFinalizing()).toBe(true)
  await test.clock.advance(1000)
  expect(test.recorder.isRecordingOrFinalizing()).toBe(false)

  await start()
  await test.clock.advance(800)
  signal('mic-active')
  signal('mic-inactive')
  await test.clock.advance(600_000)
  expect(test.recorder.isRecordingOrFinalizing()).toBe(true)
})

it('takes neither dictation nor its own microphone for a meeting', async () => {
  await detect()
  test.dictation.isCapturing = true
  signal('mic-active')
  await expect(start()).rejects.toThrow("Can't start a meeting recording while dictation is active")
  test.dictation.isCapturing = false
  test.dictation.end()
  signal('mic-active')
  await test.clock.advance(1500)
  expect(test.bar()).toEqual({ mode: 'hidden' })
  signal('mic-active')
  await test.clock.advance(0)
  expect(test.bar()).toMatchObject({ mode: 'prompt' })
})

it('keeps what was heard when the engine dies in mid-meeting, and says so', async () => {
  await start()
  const { id } = await test.recording()
  test.writeSound(id)
  await test.clock.advance(5000)
  test.engine.crash()
  const message = "Transcription didn't finish — the audio was saved. Try Transcribe."
  expect(test.bar()).toEqual({ mode: 'hidden' })
  expect(test.host.shownNotifications.at(-1)).toMatchObject({ body: message })
  expect(await test.recording()).toMatchObject({
    status: 'error',
    message,
    durationMs: 5000,
    audio: { mixed: true },
  })
  await start()
  expect(test.bar()).toMatchObject({ mode: 'recording' })
})

it('hears that a transcript is finished even before the answer to the stop', async () => {
  test.engine.answers['stop-meeting-recording'] = ({ recordingId = '' }) => {
    idle(recordingId)
    return readLater()
  }
  await start()
  await stop()
  const { id, status } = await test.recording()
  expect([status, test.bar()]).toEqual(['ready', { mode: 'ready', recordingId: id }])
})

it('leaves the bar to the next meeting while the one before is still read', async () => {
  test.engine.answers['stop-meeting-recording'] = readLater
  await start()
  const { id } = await test.recording()
  await stop()
  expect(test.bar()).toEqual({ mode: 'processing' })
  await test.clock.advance(1000)
  await start()
  idle(id)
  expect(test.bar()).toMatchObject({ mode: 'recording' })
  expect((await test.list()).map(({ status }) => status)).toEqual(['recording', 'ready'])
})

it('waits for no transcript whose engine is gone', async () => {
  test.engine.answers['stop-meeting-recording'] = readLater
  await start()
  await stop()
  const { id } = await test.recording()
  const removal = test.ask('meetings:delete', id)
  test.engine.crash()
  await removal
  expect(test.bar()).toEqual({ mode: 'hidden' })
  expect(await test.list()).toEqual([])
})

it('lets a person stop an engine that hangs', async () => {
  test.engine.answers['start-meeting-recording'] = never
  const starting = start()
  await test.clock.advance(0)
  const stopping = stop()
  await test.clock.advance(10_000)
  await Promise.all([starting, stopping])
  expect(await test.recording()).toMatchObject({ status: 'error' })
  expect(test.recorder.isRecordingOrFinalizing()).toBe(false)
})

it.each([
  ['system-audio-permission', { mode: 'permission-needed', kind: 'system-audio' }, []],
  ['microphone-start-timeout', { mode: 'mic-start-failed' }, ['error']],
  ['busy', { mode: 'hidden' }, ['error']],
])('says why it cannot record: %s', async (kind, bar, left) => {
  test.engine.answers['start-meeting-recording'] = () => {
    throw new SpeechEngineError('No.', kind)
  }
  await start()
  await test.clock.advance(0)
  expect(test.bar()).toEqual(bar)
  expect((await test.list()).map(({ status }) => status)).toEqual(left)
})

it('says why nothing can be written, and records as soon as it can', async () => {
  const inTheWay = join(test.folder, 'recordings')
  writeFileSync(inTheWay, '')
  await expect(start()).rejects.toThrow('The meeting cannot be recorded.')
  expect(test.recorder.isRecordingOrFinalizing()).toBe(false)
  expect(messageOf(new Error('ENOSPC: no space left on device, write'))).toBe('The disk is full.')
  rmSync(inTheWay)
  await start()
  expect(test.recorder.isRecordingOrFinalizing()).toBe(true)
})

it('knows how a meeting has ended that fills the disk, and writes it down when there is room', async () => {
  await start()
  const { id } = await test.recording()
  const record = join(test.folder, 'recordings', id, 'metadata.json')
  rmSync(record)
  mkdirSync(join(record, 'in the way'), { recursive: true })
  const message = 'The disk is full.'
  test.engine.tell({
    event: 'meeting-recording-state',
    recordingId: id,
    status: 'error',
    message,
  })
  expect(await test.recording()).toMatchObject({ status: 'error', message })
  rmSync(record, { recursive: true })
  await test.clock.advance(5000)
  expect(await createTestMeetings(test).recording()).toMatchObject({ status: 'error', message })
})

it('asks for a speech model before it makes a recording that nobody can read', async () => {
  test.engine.answers['list-models'] = () => ({ models: [{ state: 'not-downloaded' }] })
  test.host.answers.push(0)
  await start()
  expect(test.host.log.of('openDictationSettings')).toHaveLength(1)
  expect(await test.list()).toEqual([])
})

it('tries a silent microphone again, and lets a person do so', async () => {
  const retries = () => test.engine.requests.filter((type) => type === 'retry-meeting-microphone')
  const hear = (micCallbacks: number) =>
    test.engine.tell({ event: 'audio-level', rms: 0.1, systemRms: 0, micCallbacks })
  await start()
  const { id } = await test.recording()
  hear(1)
  expect(test.bar()).not.toHaveProperty('micStatus')
  hear(1)
  await test.clock.advance(3000)
  expect(test.bar()).toMatchObject({ micStatus: 'not-responding' })
  expect(retries()).toHaveLength(0)
  await test.clock.advance(3000)
  expect(retries()).toHaveLength(1)
  await test.press('meetings:retry-mic', id)
  expect(retries()).toHaveLength(2)
  hear(2)
  expect(test.bar()).not.toHaveProperty('micStatus')
})
