import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { RecordingMetadata } from '@shared/bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { waitUntil } from '../../testing/waitUntil'
import { openSettingsFile } from '../settings/settingsFile'
import { createTestMeetings, type TestMeetings } from '../testing/testMeetings'
import { createRecordingFolders } from './folders'
import { createRecordingLibrary } from './library'

const ID = '20260105-080000-abcdef'
const OTHER = '20260105-080000-000000'
const DAY_MS = 86_400_000

let test: TestMeetings
beforeEach(() => {
  for (const each of ['log', 'warn', 'error'] as const) vi.spyOn(console, each).mockReturnValue()
  test = createTestMeetings()
})

it.each<[RecordingMetadata['status'], boolean, Partial<RecordingMetadata>]>([
  ['recording', true, { message: 'Recording interrupted', audio: { mixed: true } }],
  ['recording', false, { message: 'Recording interrupted', audio: {} }],
  ['transcribing', true, { message: 'Transcription was interrupted — try Transcribe.' }],
  ['transcribing', false, { message: 'Transcription was interrupted.' }],
])('puts in order what a crash left while %s (with sound: %s)', async (status, hasSound, left) => {
  test.leave({ id: ID, status })
  if (hasSound) test.writeSound(ID)
  const recording = await createTestMeetings(test).recording()
  expect(recording).toMatchObject({ ...left, status: 'error' })
  expect('endedAt' in recording).toBe(status === 'recording' && hasSound)
})

it('lists a recording whose end the disk had no room for', () => {
  test.leave({ id: ID, status: 'recording' })
  const folders = createRecordingFolders(test.folder, test.clock)
  const write = () => {
    throw new Error('ENOSPC: no space left on device, write')
  }
  const library = createRecordingLibrary({
    folders: { ...folders, write },
    settings: openSettingsFile(join(test.folder, 'meeting-settings.json')),
    clock: test.clock,
    isBusy: () => false,
    summaryOf: () => ({ status: 'not_started' }),
    onChanged() {},
  })
  expect(library.list()).toMatchObject([{ id: ID, message: 'Recording interrupted' }])
})

it('lists the newest first, wherever their times were written', async () => {
  test.leave({ id: ID, startedAt: '2026-01-05T08:30:00+02:00' })
  test.leave({ id: OTHER, startedAt: '2026-01-05T07:00:00.000Z', source: 'audio-file' })
  expect((await test.list()).map(({ id }) => id)).toEqual([OTHER, ID])
})

it('removes old sound, and nothing else', async () => {
  const endedAt = (age: number) => new Date(test.clock.now() - 30 * DAY_MS + age).toISOString()
  test.leave({ id: ID, endedAt: endedAt(0) }, 'said')
  test.leave({ id: OTHER, endedAt: endedAt(1) })
  for (const id of [ID, OTHER]) test.writeSound(id)
  const sound = (id: string) => test.ask('meetings:has-file', id)
  expect((await test.list()).map(({ keepAudio }) => keepAudio).sort()).toEqual([false, true])
  expect([await sound(ID), await sound(OTHER)]).toEqual([false, true])
  expect(await test.ask('meetings:read-transcript', ID)).toBe('said')
  await test.ask('meetings:set-settings', { audioRetentionDays: 7 })
  expect(await sound(OTHER)).toBe(false)
})

it.each([
  [' ', 'must not be empty'],
  ['x'.repeat(256), '255 characters or fewer'],
  ['one\ntwo', 'a single line'],
])('refuses the title %j', async (title, reason) => {
  test.leave({ id: ID })
  await expect(test.ask('meetings:rename', ID, title)).rejects.toThrow(reason)
})

it('lets no id lead out of the recordings', async () => {
  for (const channel of ['delete', 'read-transcript', 'rename', 'retranscribe', 'retry-summary']) {
    await expect(test.ask(`meetings:${channel}`, '../recordings')).rejects.toThrow(
      'Invalid recording id: "../recordings".',
    )
  }
})

it('makes a recording of a sound file, without keeping sound that nobody wants', async () => {
  const path = join(test.folder, 'Team sync.M4A')
  writeFileSync(path, 'sound')
  await test.ask('meetings:set-settings', { keepAudio: false })
  test.engine.answers['import-meeting-recording'] = async ({ recordingId = '' }) => {
    test.writeSound(recordingId)
    test.host.answers.push(path)
    await expect(test.ask('meetings:import-audio')).rejects.toThrow('already being transcribed')
    return { durationMs: 60_000, transcriptEmpty: false }
  }
  test.host.answers.push(path)
  const id = await test.ask('meetings:import-audio')
  expect(await test.recording()).toMatchObject({
    id,
    title: 'Team sync',
    status: 'ready',
    durationMs: 60_000,
    audio: {},
  })
  expect(await test.ask('meetings:import-audio')).toBeNull()
})

it('keeps a failed import, with the reason', async () => {
  const path = join(test.folder, 'a.wav')
  writeFileSync(path, 'sound')
  test.engine.answers['import-meeting-recording'] = () => ({ durationMs: 7_200_001 })
  test.host.answers.push(path)
  const message = 'The transcription engine returned an invalid audio result.'
  await expect(test.ask('meetings:import-audio')).rejects.toThrow(message)
  expect(await test.recording()).toMatchObject({ status: 'error', message })
})

it('takes the deletion of a running import for no failure', async () => {
  const path = join(test.folder, 'a.wav')
  writeFileSync(path, 'sound')
  const { answers } = test.engine
  answers['import-meeting-recording'] = () =>
    new Promise((_, reject) => {
      answers['cancel-meeting-recording'] = () => reject(new Error('The import was cancelled.'))
    })
  test.host.answers.push(path)
  const imported = test.ask('meetings:import-audio')
  await waitUntil(async () => (await test.list()).length)
  await test.ask('meetings:delete', (await test.recording()).id)
  expect(await imported).toBeNull()
  expect(await test.list()).toEqual([])
})

it.each([
  [
    "Transcription didn't finish — the audio was saved. Try Transcribe.",
    "Transcription didn't finish.",
  ],
  ['Transcription was interrupted — try Transcribe.', 'Transcription was interrupted.'],
  ['The disk is full.', 'The disk is full.'],
])('promises no sound that was removed: %s', async (message, left) => {
  test.leave({ id: ID, status: 'error', message, startedAt: '2025-01-05T08:00:00+00:00' })
  test.writeSound(ID)
  expect(await test.recording()).toMatchObject({ message: left, audio: {} })
})

it('checks settings before it takes any of them', async () => {
  const set = (changes: object) => test.ask('meetings:set-settings', changes)
  await expect(set({ keepAudio: false, audioRetentionDays: 1.5 })).rejects.toThrow('whole number')
  await expect(set({ summaryBackendInstanceId: 'gone' })).rejects.toThrow('Choose a signed-in')
  await set({ automaticSummaries: 'no', detectionEnabled: true })
  expect(await createTestMeetings(test).ask('meetings:get-settings')).toEqual({
    keepAudio: true,
    audioRetentionDays: 30,
    detectionEnabled: true,
    automaticSummaries: true,
  })
})
