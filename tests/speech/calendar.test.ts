import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createUser, type UserOfProgram } from '../program/runProgram'
import { TRANSCRIPTION_MS } from '../support/eventually'
import { signIn } from '../support/signIn'
import { startWindowManager } from '../support/windowManager'
import { startSoundServer, type SoundServer } from './soundServer'

let sound: SoundServer
let deployment: SampleDeployment
let user: UserOfProgram
let manager: { stop(): void }

beforeAll(async () => {
  ;[sound, deployment, user] = await Promise.all([
    startSoundServer(),
    createSampleDeployment(),
    createUser(),
  ])
  manager = await startWindowManager()
})
afterAll(async () => {
  await user.close()
  await deployment.close()
  manager.stop()
  sound.stop()
})

it('tells the calendar what somebody says, and shows the words meanwhile', async () => {
  const { page } = await user.run(`--deployment=${deployment.origin}`)
  await signIn(page)
  await page.getByRole('button', { name: 'Show calendar' }).click()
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
