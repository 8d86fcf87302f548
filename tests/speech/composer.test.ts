import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createUser, type UserOfProgram } from '../program/runProgram'
import { TRANSCRIPTION_MS } from '../support/eventually'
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

it('writes into a message what somebody says, without anything set up before', async () => {
  const { page } = await user.run(`--deployment=${deployment.origin}`)
  await signIn(page)
  await page.getByRole('button', { name: 'Start dictation' }).click()
  const stop = page.getByRole('button', { name: 'Stop recording' })
  await stop.waitFor()
  await sound.speak('microphone', 'the budget is ready')
  await stop.click()
  const message = page.getByRole('textbox').filter({ hasText: /budget/ })
  await message.waitFor({ timeout: TRANSCRIPTION_MS })
  expect(await message.textContent()).toContain('is ready')
})
