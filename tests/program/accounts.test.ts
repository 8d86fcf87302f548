import { chmod, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { eventually } from '../support/eventually'
import { signIn, switchTo } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let northlight: SampleDeployment
let harbour: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
/** Resolves with the next page that the person's own browser is asked to open. */
let openedPage: () => Promise<string>

/** Gives the person a browser that only notes what it should open. */
async function installBrowser(home: string): Promise<() => Promise<string>> {
  const [program, note] = [join(home, 'browser.sh'), join(home, 'opened-page')]
  await mkdir(join(home, 'applications'), { recursive: true })
  await Promise.all([
    writeFile(program, `#!/bin/sh\necho "$1" > "${note}.new"\nmv "${note}.new" "${note}"\n`),
    writeFile(
      join(home, 'applications/browser.desktop'),
      `[Desktop Entry]\nType=Application\nName=Browser\nExec=${program} %u\n`,
    ),
    writeFile(
      join(home, 'mimeapps.list'),
      '[Default Applications]\nx-scheme-handler/https=browser.desktop\n',
    ),
  ])
  await chmod(program, 0o755)
  return () =>
    eventually(async () => {
      const page = (await readFile(note, 'utf8')).trim()
      await rm(note)
      return page
    })
}

/** Whatever the test before has left open. */
beforeEach(() => page.evaluate(`location.hash = '/'`))
beforeAll(async () => {
  ;[northlight, harbour, user] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment({ name: 'Harbour' }),
    createUser(),
  ])
  openedPage = await installBrowser(dirname(user.dataDirectory))
  program = await user.run(`--deployment=${northlight.origin}`)
  page = program.page
  await signIn(page, 'ines@northlight.example')
})
afterAll(async () => {
  await user.close()
  await Promise.all([northlight.close(), harbour.close()])
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const openSettings = () => page.evaluate(`location.hash = '/settings'`)
async function openApps() {
  await openSettings()
  await page.getByRole('tab', { name: 'Apps' }).first().click()
}
/** Ines has connected these services, and no others. */
function haveConnected(...providers: ('google' | 'microsoft')[]) {
  const now = new Date().toISOString()
  const connections = providers.map((provider) => ({
    user_id: northlight.data.people[1]?.id ?? '',
    provider,
    email: 'ines@northlight.example',
    connected_at: now,
    updated_at: now,
  }))
  northlight.data.connections.splice(0, Infinity, ...connections)
}
const claims = () => northlight.traffic.to('POST', '/v1/integrations/google/claim')

it('ends a connect once, whichever way the person comes back from the browser', async () => {
  haveConnected('microsoft')
  await openApps()
  await button('Disconnect Outlook').waitFor()
  await page.locator('[data-connector-key=google]').getByRole('button', { name: 'Connect' }).click()
  await page.getByText('Finish Google connection in your browser, then return here.').waitFor()

  const { id } = northlight.providers.decide(await openedPage(), {
    email: 'ines@elsewhere.example',
  })
  await user.openLink(`loomwell://integrations/google/claim?claim_id=${id}`)
  await page.getByText('Google connected successfully.').waitFor()
  await button('Disconnect Google').waitFor()
  await button('Disconnect Outlook').waitFor()

  const sent = claims().length
  await page.keyboard.press('Escape')
  await openSettings()
  await page.getByRole('heading', { name: 'User information' }).waitFor()
  expect(await page.locator('.settings-notice').count()).toBe(0)
  expect(claims()).toHaveLength(sent)
})

it('connects an account although the program was gone when the person came back', async () => {
  haveConnected('google')
  await openApps()
  await button('Disconnect Google').click()
  await button('Disconnect').click()
  const google = page.locator('[data-connector-key=google]')
  await google.getByRole('button', { name: 'Connect', exact: true }).click()
  const opened = await openedPage()
  await program.kill()
  const { id } = northlight.providers.decide(opened, { email: 'ines@restarted.example' })
  program = await user.run(`loomwell://integrations/google/claim?claim_id=${id}`)
  page = program.page
  await page.getByText('Google connected successfully.').waitFor()
  expect(northlight.data.connections.map((each) => each.email)).toContain('ines@restarted.example')
})

it('begins anew when somebody has closed the page of a service, and connects it', async () => {
  await openApps()
  const notion = page.locator('[data-connector-key=notion]')
  await notion.getByRole('button', { name: 'Connect' }).click()
  await openedPage()
  await notion.getByRole('button', { name: 'Continue setup' }).click()
  const { code, redirectUri, state } = northlight.providers.decide(await openedPage(), {
    email: 'ines@northlight.example',
  })
  await fetch(`${redirectUri}?${new URLSearchParams({ code, state })}`)
  await page.getByText('Notion connected.').waitFor()
  await button('Reconnect Notion').waitFor()
})

it('saves a name where it was typed, though the person has gone to another deployment', async () => {
  await openSettings()
  await page.getByLabel('Name', { exact: true }).fill('Ines of Northlight')
  const release = northlight.faults.hold({ method: 'PATCH', path: '/v1/auth/me' })
  await button('Save Account').click()
  await eventually(() => expect(northlight.traffic.to('PATCH', '/v1/auth/me')).toHaveLength(1))

  await button('Switch deployment').click()
  await page.getByRole('menuitem', { name: 'Add Deployment' }).click()
  await page.getByLabel('Loomwell URL').fill(harbour.origin)
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Email' }).fill('ines@northlight.example')
  await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
  await page.keyboard.press('Enter')
  await eventually(() => expect(harbour.traffic.to('GET', '/v1/access/profile')).not.toEqual([]))
  release()
  await eventually(() => expect(northlight.data.people[1]?.full_name).toBe('Ines of Northlight'))
  await openSettings()
  expect(await page.getByLabel('Name', { exact: true }).inputValue()).toBe('Ines Carvalho')
  expect(await page.getByText('Ines of Northlight').count()).toBe(0)
  const strangers = harbour.traffic.requests.filter(({ status }) => status === 401)
  expect(strangers).toEqual([])
  await switchTo(page, northlight)
})
