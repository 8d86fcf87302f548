import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { ListedRecording } from '@shared/bridge'
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import { beginForTests, endAfterTests } from '../support/endings'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { signIn } from '../support/signIn'
import { closeDialog, createUser, type RunningProgram, type UserOfProgram } from './runProgram'

const run = promisify(execFile)

let sound: SoundServer
let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
const endings = endAfterTests()

beforeAll(async () => {
  sound = await startSoundServer()
  deployment = await createSampleDeployment()
  endings.push(sound.stop, deployment.close)
})

async function begin() {
  user = await createUser()
  program = await user.run(`--deployment=${deployment.origin}`)
  page = program.page
  await signIn(page)
}
beginForTests(begin, () => user.close())

const ask = <T>(name: string, ...args: unknown[]): Promise<T> =>
  page.evaluate(
    ([member, values]) => Reflect.get(globalThis, 'loomwell').meetings[member](...values),
    [name, args] as const,
  )
const listed = () => ask<ListedRecording[]>('list')
const open = (path: string) =>
  page.evaluate((hash) => void (Reflect.get(globalThis, 'location').hash = hash), path)
const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()

beforeEach(async () => {
  for (const { id } of await listed()) await ask('delete', id)
  await open('/')
})

const latest = async () => {
  const [recording] = await listed()
  if (!recording) throw new Error('There is no recording.')
  return recording
}
const reaches = (status: ListedRecording['status']) =>
  eventually(async () => {
    const recording = await latest()
    expect(recording.status).toBe(status)
    return recording
  }, TRANSCRIPTION_MS)
/** How many seconds a player in the page finds. */
const lengthOf = (id: string) =>
  page.evaluate(async (recordingId) => {
    const { port, token } = await Reflect.get(globalThis, 'loomwell').meetings.getAudioServer()
    const Player = Reflect.get(globalThis, 'Audio')
    const player = new Player(
      `http://127.0.0.1:${port}/recordings/${recordingId}/mixed?token=${token}`,
    )
    await new Promise((resolve, reject) => {
      player.onloadedmetadata = resolve
      player.onerror = () => reject(new Error(player.error?.message))
    })
    return player.duration
  }, id)

it('writes down both sides of a meeting, with a summary, and loses nothing when it is killed', async () => {
  await ask('setSettings', { detectionEnabled: true })
  const bar = await program.findWindow('Loomwell Meeting Bar')
  const endCall = await eventually(async () => {
    const end = sound.listenAs('Calls')
    await bar.getByRole('button', { name: 'Start recording' }).waitFor({ timeout: 5000 })
    return end
  })
  await bar.getByRole('button', { name: 'Start recording' }).click()
  await bar.getByRole('button', { name: 'Stop recording' }).waitFor()
  await sound.speak('microphone', 'we will send the samples on thursday')
  await sound.speak('speaker', 'the budget is ready and the laboratory will answer on friday')
  await bar.getByRole('button', { name: 'Stop recording' }).click()
  const { id } = await reaches('ready')
  await bar.getByRole('button', { name: 'Open recording summary' }).waitFor()
  const transcript = await ask<string>('readTranscript', id)
  expect(transcript).toMatch(/me: .*thursday/)
  expect(transcript).toMatch(/them: .*budget/)
  await eventually(async () => expect((await latest()).summary.status).toBe('ready'))
  expect(await lengthOf(id)).toBeGreaterThan(4)
  endCall()

  await ask('start')
  await sound.speak('microphone', 'please send the meeting notes before friday morning')
  await program.kill()
  program = await user.run()
  page = program.page
  const interrupted = await reaches('error')
  expect(interrupted.message).toBe('Recording interrupted')
  await ask('retranscribe', interrupted.id)
  // The recogniser mishears a word now and then, but not most of them.
  expect(await ask('readTranscript', interrupted.id)).toMatch(/notes|friday|morning/)
  await ask('setSettings', { detectionEnabled: false })
}, 300_000)

it('records a meeting, says who spoke and what came of it, plays it, and forgets it', async () => {
  await open('/recordings')
  await page.getByText('No recordings yet').waitFor()
  await press(/^Record$/)
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await page
    .getByText('the transcript will appear here')
    .or(page.getByText('Recording…'))
    .first()
    .waitFor()
  for (let time = 0; time < 2; time += 1)
    await sound.speak('microphone', 'please send the meeting notes before friday morning')
  await press('Stop recording')

  await page.getByRole('tab', { name: 'Transcript' }).click()
  await page
    .locator('.recording-transcript')
    .getByText(/friday/)
    .first()
    .waitFor({ timeout: TRANSCRIPTION_MS })
  await press(/^Choose speaker for transcript row/)
  await press('Rename speaker Me')
  await page.keyboard.type('Maria')
  await page.keyboard.press('Enter')
  // The focus is on the list of speakers again.
  await page.keyboard.press('Enter')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  expect(await page.locator('.transcript-speaker').first().textContent()).toBe('Maria')

  // The summary brings a title, which ends what is typed there.
  await page.getByRole('tab', { name: 'Summary' }).click()
  await page.getByText('In short').waitFor()
  await press('Edit Recording title')
  await page.keyboard.type('Notes for Friday')
  await page.keyboard.press('Enter')
  await page.getByTitle('Notes for Friday').waitFor()
  await page.locator('[aria-label="Edit Recording title"]:focus').waitFor()

  await press('Play recording')
  await expect.poll(() => page.getByLabel('Seek').inputValue().then(Number)).toBeGreaterThan(0.3)
  // To hear a place again, people press on it again.
  const playedTo = () => page.evaluate<number>(`document.querySelector('audio').currentTime`)
  await page.getByLabel('Seek').click()
  const middle = await playedTo()
  await expect.poll(playedTo).toBeGreaterThan(middle + 0.2)
  const isSought = page.evaluate(
    `new Promise((done) => document.querySelector('audio').addEventListener('seeked', () => done(), { once: true }))`,
  )
  await page.getByLabel('Seek').click()
  await isSought

  await press('Delete recording')
  await press(/^Delete$/)
  await page.getByText('No recordings yet').waitFor()
  // The focus does not go with the recording.
  await page.locator('[aria-label="Import audio"]:focus').waitFor()
})

it('makes a recording of a sound file that a person picks', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'sound-'))
  endings.push(() => rm(folder, { recursive: true }))
  const file = join(folder, 'Team sync.wav')
  await run('flite', ['-voice', 'rms', '-t', 'please send the notes before friday', '-o', file])
  async function pickFile() {
    await press('Import audio')
    const dialog = await program.findWindow('Transcribe audio into a Recording')
    await dialog.evaluate((path) => Reflect.get(globalThis, 'open')(path), folder)
    await dialog.getByRole('button', { name: 'Team sync.wav' }).click()
    await closeDialog(dialog, 'Open')
  }
  await open('/recordings')
  await pickFile()
  await page
    .locator('.recording-transcript')
    .getByText(/friday/)
    .waitFor({ timeout: TRANSCRIPTION_MS })
  expect(await page.getByLabel('Edit Recording title').textContent()).toBe('Team sync')

  // Whoever goes on with something else is left there.
  await pickFile()
  await page.getByRole('button', { name: 'Transcribing audio file' }).waitFor()
  await open('/inbox')
  const ready = async () => (await listed()).filter(({ status }) => status === 'ready')
  await expect.poll(ready, { timeout: TRANSCRIPTION_MS }).toHaveLength(2)
  await page.waitForTimeout(300)
  expect(page.url()).toContain('/inbox')
})

it('tells the calendar what somebody says, and shows the words meanwhile', async () => {
  await page.getByRole('button', { name: 'Show calendar' }).click()
  // Whoever sits among others can type.
  await page.getByRole('button', { name: 'Open Calendar conversation' }).click()
  await page.getByRole('textbox', { name: 'Message Calendar' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Record Calendar message' }).click()
  const finish = page.getByRole('button', { name: 'Finish recording and send' })
  await finish.waitFor()
  await sound.speak('microphone', 'the budget is ready')
  await page.getByText(/budget/).waitFor({ timeout: TRANSCRIPTION_MS })
  await finish.click()

  const said = () =>
    deployment.data.chats.conversations
      .filter(({ calendar_context }) => calendar_context)
      .flatMap(({ messages }) => messages)
      .find(({ role }) => role === 'user')
  await expect.poll(said, { timeout: TRANSCRIPTION_MS }).toMatchObject({
    content: expect.stringMatching(/budget/),
    origin_ref: { calendar_input_kind: 'voice' },
  })
  await page.getByText('stands in your calendar').waitFor()
})

it('writes into a message what somebody says, without anything set up before', async () => {
  await page.getByRole('button', { name: 'Start dictation' }).click()
  const stop = page.getByRole('button', { name: 'Stop recording' })
  await stop.waitFor()
  await sound.speak('microphone', 'the budget is ready')
  await stop.click()
  const message = page.getByRole('textbox').filter({ hasText: /budget/ })
  await message.waitFor({ timeout: TRANSCRIPTION_MS })
  expect(await message.textContent()).toContain('is ready')
})
