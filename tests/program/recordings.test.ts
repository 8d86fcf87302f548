import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeAll, expect, it } from 'vitest'
import { startSoundServer, type SoundServer } from '../speech/soundServer'
import { endAfterTests } from '../support/endings'
import { TRANSCRIPTION_MS } from '../support/eventually'
import { signIn } from '../support/signIn'
import { closeDialog, createUser, type RunningProgram } from './runProgram'

const run = promisify(execFile)

let sound: SoundServer
let program: RunningProgram
let page: Page
const endings = endAfterTests()

beforeAll(async () => {
  sound = await startSoundServer()
  const deployment = await createSampleDeployment()
  const user = await createUser()
  endings.push(sound.stop, deployment.close, user.close)
  program = await user.run(`--deployment=${deployment.origin}`)
  page = program.page
  await signIn(page)
})

const open = (path: string) =>
  page.evaluate((hash) => void (Reflect.get(globalThis, 'location').hash = hash), path)
const countReady = () =>
  page.evaluate<number>(
    'loomwell.meetings.list().then((all) => all.filter(({ status }) => status === "ready").length)',
  )
const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()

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
  await expect.poll(countReady, { timeout: TRANSCRIPTION_MS }).toBe(2)
  await page.waitForTimeout(300)
  expect(page.url()).toContain('/inbox')
  await page.evaluate(
    'loomwell.meetings.list().then((all) => Promise.all(all.map(({ id }) => loomwell.meetings.delete(id))))',
  )
})
