import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createUser, invoke, roster, type RunningProgram, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
beforeAll(async () => {
  deployment = await createSampleDeployment()
  user = await createUser()
  program = await user.run(`--deployment=${deployment.origin}`)
  await signIn(program.page, 'ines@northlight.example')
  expect(await emailOfUser(program.page)).toBe('ines@northlight.example')
})
afterAll(async () => {
  await user.close()
  await deployment.close()
})

async function signIn(page: Page, email: string) {
  const answer = await invoke(page, 'loomwell_auth_login', { email, password: SAMPLE_PASSWORD })
  const { tokens } = answer as { tokens: { refresh_token: string } }
  const refreshToken = tokens.refresh_token
  await invoke(page, 'loomwell_auth_store_refresh_token', { refreshToken })
}

/** The signed-in user, as soon as the program knows one. */
const emailOfUser = (page: Page) =>
  vi.waitUntil(async () => (await roster(page)).activeIdentity?.email)

const savedCredentials = async () => {
  const saved = JSON.parse(await readFile(join(user.dataDirectory, 'instances.json'), 'utf8'))
  return saved.instances[0].encryptedCredentials
}

it('keeps a person signed in after a restart, with a new token that only the keychain can read', async () => {
  await program.quit()
  const saved = await savedCredentials()

  program = await user.run()
  expect(await emailOfUser(program.page)).toBe('ines@northlight.example')
  await expect.poll(savedCredentials).not.toBe(saved)
  const sentTokens = deployment.traffic
    .to('POST', '/v1/auth/refresh')
    .map(({ body }) => (body as { refresh_token: string }).refresh_token)
  expect(new Set(sentTokens).size).toBe(sentTokens.length)
  for (const token of sentTokens) {
    expect(saved).not.toContain(Buffer.from(token).toString('hex'))
  }
})

it('asks only once for the lists of the workspace', async () => {
  await program.quit()
  deployment.traffic.clear()
  program = await user.run()
  const { page } = program
  await page.getByText('General', { exact: true }).waitFor()
  await page.waitForLoadState('networkidle')
  const lists = ['chat-conversations', 'chat-projects', 'pinned-applications']
  const asked = lists.map((list) => deployment.traffic.to('GET', `/v1/${list}`).length)
  expect(asked).toEqual([1, 1, 1])
})

it('opens where its window stood last', async () => {
  const { page } = program
  const devTools = await page.context().newCDPSession(page)
  const { windowId } = await devTools.send('Browser.getWindowForTarget')
  await devTools.send('Browser.setWindowBounds', { windowId, bounds: { left: 70, top: 90 } })
  const place = () => program.page.evaluate('[screenX, screenY]')
  await expect.poll(place).toEqual([70, 90])
  await program.quit()
  program = await user.run()
  expect(await place()).toEqual([70, 90])
})
