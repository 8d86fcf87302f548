import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { eventually } from '../support/eventually'
import { createUser, invoke, roster, type UserOfProgram } from './runProgram'

const EMAIL = 'ines@northlight.example'
const PLACE = { left: 70, top: 90 }

let deployment: SampleDeployment
let user: UserOfProgram
let savedBefore: string
let tokensBefore: string[]
/** The page of the program that Ines has started again. */
let page: Page
beforeAll(async () => {
  deployment = await createSampleDeployment()
  user = await createUser()
  const first = await user.run(`--deployment=${deployment.origin}`)
  await signIn(first.page)
  await first.page.getByText('General', { exact: true }).waitFor()
  await moveWindow(first.page)
  await first.quit()
  savedBefore = await savedCredentials()
  tokensBefore = sentTokens()
  deployment.traffic.clear()
  ;({ page } = await user.run())
})
afterAll(async () => {
  await user.close()
  await deployment.close()
})

async function signIn(page: Page) {
  const who = { email: EMAIL, password: SAMPLE_PASSWORD }
  const answer = await invoke(page, 'loomwell_auth_login', who)
  const { tokens } = answer as { tokens: { refresh_token: string } }
  const refreshToken = tokens.refresh_token
  await invoke(page, 'loomwell_auth_store_refresh_token', { refreshToken })
}

async function moveWindow(page: Page) {
  const devTools = await page.context().newCDPSession(page)
  const { windowId } = await devTools.send('Browser.getWindowForTarget')
  await devTools.send('Browser.setWindowBounds', { windowId, bounds: PLACE })
  await eventually(async () => expect(await placeOf(page)).toEqual(PLACE))
}

const placeOf = (page: Page) => page.evaluate('({ left: screenX, top: screenY })')

const savedCredentials = async () => {
  const saved = JSON.parse(await readFile(join(user.dataDirectory, 'instances.json'), 'utf8'))
  return saved.instances[0].encryptedCredentials
}

const sentTokens = () =>
  deployment.traffic
    .to('POST', '/v1/auth/refresh')
    .map(({ body }) => (body as { refresh_token: string }).refresh_token)

it('keeps a person signed in after a restart, with a new token that only the keychain can read', async () => {
  expect(await vi.waitUntil(async () => (await roster(page)).activeIdentity?.email)).toBe(EMAIL)
  await expect.poll(savedCredentials).not.toBe(savedBefore)
  const tokens = [...tokensBefore, ...sentTokens()]
  expect(new Set(tokens).size).toBe(tokens.length)
  for (const token of tokens) {
    expect(savedBefore).not.toContain(Buffer.from(token).toString('hex'))
  }
})

it('asks only once for the lists of the workspace', async () => {
  await page.getByText('General', { exact: true }).waitFor()
  await page.waitForLoadState('networkidle')
  const lists = ['chat-conversations', 'chat-projects', 'pinned-applications']
  const asked = lists.map((list) => deployment.traffic.to('GET', `/v1/${list}`).length)
  expect(asked).toEqual([1, 1, 1])
})

it('opens where its window stood last', async () => {
  expect(await placeOf(page)).toEqual(PLACE)
})
