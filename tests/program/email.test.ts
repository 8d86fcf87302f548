import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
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

const body = (page: Page) => page.getByRole('textbox', { name: 'Email body' })

it('keeps what was written in an e-mail without a connection, although the program is killed', async () => {
  const program = await user.run(`--deployment=${deployment.origin}`)
  const { page } = program
  await signIn(page)
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).fill('Write an e-mail')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Open composer' }).click()
  const file = { name: 'Prices.pdf', mimeType: 'application/pdf', buffer: Buffer.alloc(3000) }
  await page.locator('.email-composer input[type=file]').setInputFiles(file)
  await page.getByText('3 KB').waitFor()

  await deployment.goDown()
  await body(page).click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Written on a train')
  await page.getByText('Loomwell could not reach the email draft service.').waitFor()
  const kept = () => readFile(join(user.dataDirectory, 'drafts.json'), 'utf8')
  await vi.waitFor(async () => expect(await kept()).toContain('Written on a train'))
  await program.kill()

  await deployment.comeBack()
  const next = await user.run()
  await next.page.locator('.conversation-title').first().click()
  await next.page.getByRole('button', { name: 'Open composer' }).click()
  await body(next.page).getByText('Written on a train').waitFor()
  await vi.waitFor(() =>
    expect(deployment.data.emailDrafts[0]?.bodyMarkdown.trim()).toBe('Written on a train'),
  )
})
