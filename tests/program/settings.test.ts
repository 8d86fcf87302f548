import { readFileSync } from 'node:fs'
import { chmod, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import {
  createSampleDeployment,
  SAMPLE_PASSWORD,
  type SampleDeployment,
} from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { startModelServer } from '../speech/modelServer'
import { drawing } from '../support/drawing'
import { beginForTests, endAfterTests } from '../support/endings'
import { eventually } from '../support/eventually'
import { signIn, switchTo } from '../support/signIn'
import { createUser, type RunningProgram, type UserOfProgram } from './runProgram'

const EMAIL = 'admin@northlight.example'

let northlight: SampleDeployment
let harbour: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let page: Page
/** Resolves with the next page that the person's own browser is asked to open. */
let openedPage: () => Promise<string>
const endings = endAfterTests()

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

beforeAll(async () => {
  const models = await startModelServer()
  vi.stubEnv('LOOMWELL_SPEECH_CATALOG', models.catalog)
  ;[northlight, harbour] = await Promise.all([
    createSampleDeployment(),
    createSampleDeployment({ name: 'Harbour' }),
  ])
  endings.push(() => vi.unstubAllEnvs(), models.stop, northlight.close, harbour.close)
})

async function begin() {
  user = await createUser()
  openedPage = await installBrowser(dirname(user.dataDirectory))
  program = await user.run(`--deployment=${northlight.origin}`)
  page = program.page
  await signIn(page, EMAIL)
}
beginForTests(begin, () => user.close())

beforeEach(async () => {
  if (page.isClosed()) {
    await user.openLink('loomwell://')
    page = await vi.waitUntil(() => program.pages()[0])
  }
  // Whatever the test before has left open.
  await page.evaluate(`location.hash = '/'`)
})

const jonas = (deployment = northlight) =>
  deployment.data.personWithEmail(EMAIL) ?? expect.unreachable()
const button = (name: string) => page.getByRole('button', { name, exact: true })
const openSettings = (section = '') => page.evaluate(`location.hash = '/settings${section}'`)
async function openApps() {
  await openSettings()
  await page.getByRole('tab', { name: 'Apps' }).first().click()
}
/** Jonas has connected these services, and no others. */
function haveConnected(...providers: ('google' | 'microsoft')[]) {
  const now = new Date().toISOString()
  const connections = providers.map((provider) => ({
    user_id: jonas().id,
    provider,
    email: EMAIL,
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
    email: 'jonas@elsewhere.example',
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
  const { id } = northlight.providers.decide(opened, { email: 'jonas@restarted.example' })
  program = await user.run(`loomwell://integrations/google/claim?claim_id=${id}`)
  page = program.page
  await page.getByText('Google connected successfully.').waitFor()
  expect(northlight.data.connections.map((each) => each.email)).toContain('jonas@restarted.example')
})

it('begins anew when somebody has closed the page of a service, and connects it', async () => {
  await openApps()
  const notion = page.locator('[data-connector-key=notion]')
  await notion.getByRole('button', { name: 'Connect' }).click()
  await openedPage()
  await notion.getByRole('button', { name: 'Continue setup' }).click()
  const { code, redirectUri, state } = northlight.providers.decide(await openedPage(), {
    email: EMAIL,
  })
  await fetch(`${redirectUri}?${new URLSearchParams({ code, state })}`)
  await page.getByText('Notion connected.').waitFor()
  await button('Reconnect Notion').waitFor()
})

it('saves a name where it was typed, though the person has gone to another deployment', async () => {
  await openSettings()
  await page.getByLabel('Name', { exact: true }).fill('Jonas of Northlight')
  const release = northlight.faults.hold({ method: 'PATCH', path: '/v1/auth/me' })
  await button('Save Account').click()
  await eventually(() => expect(northlight.traffic.to('PATCH', '/v1/auth/me')).toHaveLength(1))

  await button('Switch deployment').click()
  await page.getByRole('menuitem', { name: 'Add Deployment' }).click()
  await page.getByLabel('Loomwell URL').fill(harbour.origin)
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Email' }).fill(EMAIL)
  await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
  await page.keyboard.press('Enter')
  await eventually(() => expect(harbour.traffic.to('GET', '/v1/access/profile')).not.toEqual([]))
  release()
  await eventually(() => expect(jonas().full_name).toBe('Jonas of Northlight'))
  await openSettings()
  expect(await page.getByLabel('Name', { exact: true }).inputValue()).toBe('Jonas Weber')
  expect(await page.getByText('Jonas of Northlight').count()).toBe(0)
  const strangers = harbour.traffic.requests.filter(({ status }) => status === 401)
  expect(strangers).toEqual([])
  await switchTo(page, northlight)
})

async function turnDictationOn() {
  const isOff = page.getByRole('button', { name: 'Enable global dictation' })
  await page.getByRole('button', { name: /able global dictation/ }).waitFor()
  if ((await isOff.count()) > 0) await isOff.click()
}

it('downloads a model, takes a new shortcut from the keyboard, and goes back to the chat', async () => {
  await openSettings('?section=speech')
  await button('Download Tones').click()
  await button('Delete Tones').waitFor()
  const voiceModel = page.getByLabel('Voice typing model')
  expect(await voiceModel.inputValue()).toBe('tones')
  await voiceModel.selectOption('English (basic)')
  await page.getByText('Recordings', { exact: true }).waitFor()

  await turnDictationOn()
  await button('Change shortcut').press('Enter')
  await page.keyboard.press('d')
  await page.getByRole('alert').getByText('Include a modifier (Ctrl, Alt, Win, Shift)').waitFor()
  await page.keyboard.press('Shift+F9')
  await page.getByLabel('Current shortcut: Shift + F9').waitFor()

  await button('Change shortcut').press('Enter')
  await page.keyboard.press('Escape')
  await page.getByLabel('Current shortcut: Shift + F9').waitFor()
  await page.locator('[aria-label="Change shortcut"]:focus').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
})

it('draws no logo that would keep the window of its administrator busy for ever', async () => {
  await page.evaluate("location.hash = '/admin?section=branding'")
  const choose = (levels: number) => {
    const buffer = Buffer.from(drawing(levels))
    const file = { name: 'logo.svg', mimeType: 'image/svg+xml', buffer }
    return page.getByLabel('Logo file').setInputFiles(file)
  }
  await choose(2)
  await page.getByAltText('Logo preview').waitFor()
  await choose(9)
  await page.getByText('This picture is too complex to show.').waitFor()
  await page.getByLabel('Display name').fill('Lamps')
  expect(await page.getByAltText('Logo preview').count()).toBe(0)
})

it('hears the shortcut again after its window was closed while it asked for another', async () => {
  const choices = () => readFileSync(join(user.dataDirectory, 'speech.json'), 'utf8')
  await openSettings('?section=speech')
  await turnDictationOn()
  await button('Change shortcut').press('Enter')
  await page.keyboard.press('Shift+F8')
  await expect.poll(choices).toContain('"keys":["ShiftLeft","F8"]')
  await button('Change shortcut').press('Enter')
  await expect.poll(choices).toContain('"keys":[]')
  const closed = page.waitForEvent('close')
  await page.close({ runBeforeUnload: true })
  await closed
  await expect.poll(choices).toContain('"keys":["ShiftLeft","F8"]')
})
