/*
 * Runs the whole program against a sample deployment and a simulated sound server. One meeting is
 * followed from detection to transcript, summary and playable audio; a second recording is cut off
 * by killing the program and recovered after a new start. The page's own bridge is called through
 * ask, on which latest and reaches build. Sound server, deployment and user are made once for the
 * file, and the user is closed before the servers go.
 */
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { ListedRecording } from '@shared/bridge'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createUser, type UserOfProgram } from '../program/runProgram'
import { eventually, TRANSCRIPTION_MS } from '../support/eventually'
import { signIn } from '../support/signIn'
import { startSoundServer, type SoundServer } from './soundServer'

let sound: SoundServer
let deployment: SampleDeployment
let user: UserOfProgram

beforeAll(async () => {
  ;[sound, deployment, user] = await Promise.all([
    startSoundServer(),
    createSampleDeployment(),
    createUser(),
  ])
})
afterAll(async () => {
  await user.close()
  await deployment.close()
  sound.stop()
})

/**
 * The callback runs inside the page and cannot see variables of this scope, so name and args
 * travel as one serialisable tuple.
 */
const ask = <T>(page: Page, name: string, ...args: unknown[]): Promise<T> =>
  page.evaluate(
    ([member, values]) => Reflect.get(globalThis, 'loomwell').meetings[member](...values),
    [name, args] as const,
  )
const latest = async (page: Page) => {
  // The first entry is taken as the latest, so no id is needed to follow a recording.
  const [recording] = await ask<ListedRecording[]>(page, 'list')
  if (!recording) throw new Error('There is no recording.')
  return recording
}
const reaches = (page: Page, status: ListedRecording['status']) =>
  eventually(async () => {
    // Each attempt reads the list afresh; the check throws until the status matches, which makes
    // eventually try again.
    const recording = await latest(page)
    expect(recording.status).toBe(status)
    return recording
  }, TRANSCRIPTION_MS)
/** How many seconds a player in the page finds. */
const lengthOf = (page: Page, id: string) =>
  page.evaluate(async (recordingId) => {
    const { port, token } = await Reflect.get(globalThis, 'loomwell').meetings.getAudioServer()
    const Player = Reflect.get(globalThis, 'Audio')
    const player = new Player(
      `http://127.0.0.1:${port}/recordings/${recordingId}/mixed?token=${token}`,
    )
    // The metadata is enough to know the duration, so nothing has to be played. A player error
    // rejects instead of leaving the test waiting.
    await new Promise((resolve, reject) => {
      player.onloadedmetadata = resolve
      player.onerror = () => reject(new Error(player.error?.message))
    })
    return player.duration
  }, id)

it('writes down both sides of a meeting, with a summary, and loses nothing when it is killed', async () => {
  const program = await user.run(`--deployment=${deployment.origin}`)
  const { page } = program
  await signIn(page)
  await ask(page, 'setSettings', { detectionEnabled: true })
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
  const { id } = await reaches(page, 'ready')
  await bar.getByRole('button', { name: 'Open recording summary' }).waitFor()
  const transcript = await ask<string>(page, 'readTranscript', id)
  expect(transcript).toMatch(/me: .*thursday/)
  expect(transcript).toMatch(/them: .*budget/)
  // The summary has a status of its own, which may become ready later than the recording.
  await eventually(async () => expect((await latest(page)).summary.status).toBe('ready'))
  expect(await lengthOf(page, id)).toBeGreaterThan(4)
  endCall()

  await ask(page, 'start')
  await sound.speak('microphone', 'please send the meeting notes before friday morning')
  // speak resolves only when the text is said, so the kill hits a running recording that already
  // has sound to recover.
  await program.kill()
  const again = await user.run()
  const interrupted = await reaches(again.page, 'error')
  expect(interrupted.message).toBe('Recording interrupted')
  await ask(again.page, 'retranscribe', interrupted.id)
  // The recogniser mishears a word now and then, but not most of them.
  expect(await ask(again.page, 'readTranscript', interrupted.id)).toMatch(/notes|friday|morning/)
}, 300_000)
