import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { createUser, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
beforeAll(async () => {
  ;[deployment, user] = await Promise.all([createSampleDeployment(), createUser()])
})
afterAll(async () => {
  await user.close()
  await deployment.close()
})

/** The files of this person that hold one of the texts, in either way in which the browser writes it. */
async function filesWith(...texts: string[]): Promise<string[]> {
  const home = user.dataDirectory
  const entries = await readdir(home, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile())
  const found = await Promise.all(
    files.map(async ({ parentPath, name }) => {
      const content = await readFile(join(parentPath, name)).catch(() => Buffer.alloc(0))
      const isInside = texts.some(
        (text) => content.includes(text) || content.includes(text, 0, 'utf16le'),
      )
      return isInside ? [join(parentPath, name).slice(home.length + 1)] : []
    }),
  )
  return found.flat()
}

const press = (page: Page, name: string) => page.getByRole('button', { name }).first().click()
const row = (page: Page, path: string) => page.locator(`[data-path="${path}"]`)

it('keeps what a person has opened through a restart, and leaves no trace of it after the log-out', async () => {
  const first = await user.run(`--deployment=${deployment.origin}`)
  await signIn(first.page)
  await press(first.page, 'Q1 launch: what is still open?')
  await first.page.getByRole('heading', { name: 'Q1 launch: what is still open?' }).waitFor()
  await first.page.getByRole('textbox', { name: 'Ask Loomwell' }).fill('And the prices?')
  await press(first.page, 'New chat')
  const file = { name: 'Offer.pdf', mimeType: 'application/pdf', buffer: Buffer.from('abc') }
  await first.page.locator('.composer-box input[type=file]').setInputFiles([file])
  await first.page.getByRole('textbox', { name: 'Ask Loomwell' }).fill('Compare them')
  await expect
    .poll(() => first.page.getByRole('button', { name: 'Send message' }).isEnabled())
    .toBe(true)
  await first.page.keyboard.press('Control+k')
  await first.page.keyboard.type('launch plan')
  await first.page.getByRole('option', { name: 'Launch plan.md' }).first().click()
  await first.page.getByRole('complementary', { name: 'Document reader' }).waitFor()
  await press(first.page, 'Show spaces')
  for (const path of ['engineering', 'engineering/Launch', 'engineering/Launch/Launch plan.md'])
    await row(first.page, path).click()
  await first.page.getByRole('heading', { name: 'What has to be true' }).waitFor()
  // As an older version kept it.
  const oldKey = 'loomwell.appSideChatOpen:old.md'
  await first.page.evaluate(`localStorage.setItem('${oldKey}', 'true')`)
  await first.page.reload()
  await first.page.getByRole('heading', { name: 'What has to be true' }).waitFor()
  expect(await first.page.evaluate('Object.keys(localStorage)')).not.toContain(oldKey)
  expect(await first.page.evaluate('loomwell.personalValues.read()')).toHaveProperty(
    [oldKey],
    'true',
  )
  // The browser writes what pages keep when it ends.
  await first.quit()
  expect(await filesWith('Launch plan', 'engineering/Launch')).toEqual(['drafts.json'])

  const { page, quit } = await user.run()
  await page.getByRole('button', { name: 'Remove Offer.pdf' }).waitFor()
  await page.getByRole('button', { name: 'Q1 launch: what is still open? Unsent draft' }).waitFor()
  await press(page, 'Show spaces')
  await row(page, 'engineering/Launch/Launch plan.md').waitFor()
  await page.keyboard.press('Control+k')
  await page.getByRole('option', { name: 'Launch plan' }).waitFor()
  await page.keyboard.press('Escape')
  await press(page, 'Account menu')
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
  await page.getByLabel('Password').waitFor()
  await quit()
  expect(await filesWith('Launch plan', 'engineering/Launch')).toEqual([])
})
