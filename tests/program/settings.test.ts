import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createSampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeAll, expect, it, vi } from 'vitest'
import { startModelServer } from '../speech/modelServer'
import { drawing } from '../support/drawing'
import { endAfterTests } from '../support/endings'
import { signIn } from '../support/signIn'
import { createUser, type UserOfProgram } from './runProgram'

let user: UserOfProgram
let page: Page
const endings = endAfterTests()

beforeAll(async () => {
  const models = await startModelServer()
  vi.stubEnv('LOOMWELL_SPEECH_CATALOG', models.catalog)
  const deployment = await createSampleDeployment()
  user = await createUser()
  endings.push(() => vi.unstubAllEnvs(), models.stop, deployment.close, user.close)
  page = (await user.run(`--deployment=${deployment.origin}`)).page
  await signIn(page, 'admin@northlight.example')
})

const button = (name: string) => page.getByRole('button', { name })

it('downloads a model, takes a new shortcut from the keyboard, and goes back to the chat', async () => {
  await page.evaluate("location.hash = '/settings?section=speech'")
  await button('Download Tones').click()
  await button('Delete Tones').waitFor()
  const voiceModel = page.getByLabel('Voice typing model')
  expect(await voiceModel.inputValue()).toBe('tones')
  await voiceModel.selectOption('English (basic)')
  await page.getByText('Recordings', { exact: true }).waitFor()

  await button('Enable global dictation').click()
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
  await page.evaluate("location.hash = '/settings?section=speech'")
  await button('Change shortcut').press('Enter')
  await expect.poll(choices).toContain('"keys":[]')
  await page.close({ runBeforeUnload: true })
  await expect.poll(choices).toContain('"keys":["ShiftLeft","F9"]')
})
