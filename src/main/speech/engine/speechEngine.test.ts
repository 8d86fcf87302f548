/*
 * Tests the speech engine link against a real child process that runs a scripted engine. Each
 * request may carry an `act` telling that script how to behave, and its answers list what it has
 * received, so a test can check order, replay and restarts. Time-outs and heartbeats run on a test
 * clock, while the process and the log file are real. Each test gets its own folder, choices and
 * engine.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { beforeEach, expect, it, vi } from 'vitest'
import type { SpeechRequestType } from '@shared/speechProtocol'
import { atEnd } from '@shared/testing/atEnd'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { createRecordingDiagnostics } from './recordingDiagnostics'
import { createSpeechEngine, type SpeechEngine } from './speechEngine'

type Act = 'die' | 'ignore' | 'refuse' | 'hold' | 'babble'
interface Answer {
  pid: number
  received: { id: string; type: string; modelId?: string }[]
}

let folder: string
let clock: TestClock
let engine: SpeechEngine
let program: string
let choices: Map<string, unknown>

beforeEach(() => {
  for (const each of ['log', 'warn', 'error'] as const) vi.spyOn(console, each).mockReturnValue()
  // The cleanup and the engine hold on to this constant, because the shared `folder` is reassigned
  // for the next test.
  const ownFolder = mkdtempSync(join(tmpdir(), 'speech-link-'))
  folder = ownFolder
  clock = createTestClock()
  program = fileURLToPath(new URL('testing/scriptedEngine.mjs', import.meta.url))
  choices = new Map()
  engine = createSpeechEngine({
    locate: () => program,
    modelDirectory: ownFolder,
    diagnostics: createRecordingDiagnostics(() => ownFolder, clock),
    choices,
    clock,
  })
  atEnd(() => {
    // The engine is ended before its folder is deleted, since ending still writes to the log
    // there.
    engine.destroyTranscription()
    rmSync(ownFolder, { recursive: true, force: true })
  })
})

/**
 * The casts let a test send any request type with an `act` and read the script's own answer, which
 * the protocol types do not describe.
 */
const ask = (type: SpeechRequestType, fields: { act?: Act; modelId?: string } = {}, ms?: number) =>
  engine.sendRequest<'get-state'>(
    type as 'get-state',
    fields,
    ms,
  ) as Promise<unknown> as Promise<Answer>
const records = () =>
  readFileSync(join(folder, 'recording.jsonl'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line) as { event: string })

it('matches answers to requests in whatever order they come', async () => {
  const order: string[] = []
  const note = (name: string) => () => order.push(name)
  // The script keeps the first answer until it has answered `preload`, so the second request
  // settles first.
  await Promise.all([
    ask('get-state', { act: 'hold' }).then(note('first')),
    ask('preload').then(note('second')),
  ])
  expect(order).toEqual(['second', 'first'])
})

it('tells every new process first what has been chosen, also before this start', async () => {
  const toldBy = ({ received }: Answer) => received.map(({ type, modelId }) => [type, modelId])
  // Set before any request, this stands for a choice made in an earlier run.
  choices.set('set-selected-model', { modelId: 'a' })
  expect(toldBy(await ask('set-meeting-model', { modelId: 'b' }))).toEqual([
    ['set-selected-model', 'a'],
    ['set-meeting-model', 'b'],
  ])
  await ask('set-meeting-model', { modelId: 'c' })
  // A refused setting must not be remembered: after the recycle the new process still hears model
  // `a`, not `d`.
  await expect(ask('set-selected-model', { act: 'refuse', modelId: 'd' })).rejects.toMatchObject({
    message: 'No.',
    kind: 'refused',
  })
  await engine.recycleTranscription()
  // The accepted `c` has replaced `b`, and both settings arrive ahead of the request that started
  // the process.
  expect(toldBy(await ask('preload'))).toEqual([
    ['set-selected-model', 'a'],
    ['set-meeting-model', 'c'],
    ['preload', undefined],
  ])
  expect(choices.get('set-meeting-model')).toEqual({ modelId: 'c' })
})

it('repeats a list request whose engine died, and nothing else', async () => {
  const ended = vi.fn()
  engine.onEngineEnded(ended)
  // Left unanswered, so it is still pending when the next request kills the process.
  const list = ask('list-models', { act: 'ignore' })
  await expect(ask('start-recording', { act: 'die' })).rejects.toThrow(
    'transcription-core process exited',
  )
  expect(ended).toHaveBeenCalledOnce()
  const { received } = await ask('preload')
  // The new process got the list request again but not `start-recording`, which could act twice if
  // it were repeated.
  expect(received.map(({ type }) => type)).toEqual(['list-models', 'preload'])
  // The expectation is attached before the engine is destroyed, so the rejection has a handler
  // when it comes. This second failure reaches the caller, as there is only one retry.
  const outcome = expect(list).rejects.toThrow('process exited')
  engine.destroyTranscription()
  await outcome
})

it('gives up a request when its time is over, and drops the late answer', async () => {
  const late = ask('get-state', { act: 'hold' }, 1000)
  const outcome = expect(late).rejects.toThrow("transcription-core request 'get-state' timed out")
  // The request and its timer are set up synchronously by `ask`, so the clock can be advanced
  // right away.
  await clock.advance(1000)
  await outcome
  // Answering this makes the script release the held answer, whose id is no longer pending.
  await ask('preload')
})

it('lets subscribers hear events, past noise and a subscriber that fails', async () => {
  const heard = vi.fn()
  // Registered first, so its error is thrown before the second subscriber has its turn.
  engine.onSpeechEvent(() => {
    throw new Error('broken')
  })
  const stop = engine.onSpeechEvent(heard)
  await ask('get-state', { act: 'babble' })
  stop()
  // The script sends the event again, but the unsubscribed listener must still have only one call.
  await ask('get-state', { act: 'babble' })
  expect(heard.mock.calls).toEqual([[{ event: 'text', text: 'hello' }]])
})

it('replaces an engine that slept only when nothing uses it', async () => {
  const { pid } = await ask('get-state')
  const free = () => false
  // Refused because the process has not been marked stale.
  expect(await engine.refreshStaleTranscription(free)).toBe(false)
  engine.markTranscriptionStale()
  const waiting = ask('get-state', { act: 'hold' })
  // Now stale, but the held request is pending, so the process must stay.
  expect(await engine.refreshStaleTranscription(free)).toBe(false)
  // Makes the script release the held answer, leaving no request open.
  await ask('preload')
  await waiting
  // With nothing pending, the caller's own busy check is enough to prevent the replacement.
  expect(await engine.refreshStaleTranscription(() => true)).toBe(false)
  expect(await engine.refreshStaleTranscription(free)).toBe(true)
  expect((await ask('get-state')).pid).not.toBe(pid)
})

it('starts no engine once the program ends', async () => {
  await ask('get-state')
  engine.destroyTranscription()
  await expect(ask('cancel')).rejects.toThrow('The program is ending.')
})

it('notes how a meeting recording went, and starts the file anew when it is full', async () => {
  // Only 8 bytes below the limit of 524288, so the first record forces a new file. Reading the
  // records would fail on these characters if they were still there.
  writeFileSync(join(folder, 'recording.jsonl'), 'x'.repeat(524_280))
  await ask('start-meeting-recording')
  // One heartbeat interval, which gives the first `capture-health`; the second comes from the end
  // of the recording.
  await clock.advance(15_000)
  await ask('stop-meeting-recording')
  // `start-requested` precedes the spawn because the diagnostics are told before the request is
  // sent.
  expect(records().map(({ event }) => event)).toEqual([
    'start-requested',
    'sidecar-spawn',
    'start-confirmed',
    'capture-health',
    'stop-requested',
    'capture-health',
    'capture-ended',
  ])
  expect(existsSync(join(folder, 'recording.jsonl.1'))).toBe(true)
})
