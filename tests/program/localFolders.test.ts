import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { closeDialog, createUser, type RunningProgram, type UserOfProgram } from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let folder: string
beforeAll(async () => {
  folder = join(mkdtempSync(join(tmpdir(), 'agent-')), 'Photos')
  mkdirSync(folder)
  ;[deployment, user] = await Promise.all([createSampleDeployment(), createUser()])
  program = await user.run(`--deployment=${deployment.origin}`)
  await signIn(program.page)
})
afterAll(async () => {
  await user.close()
  await deployment.close()
  rmSync(join(folder, '..'), { recursive: true, force: true })
})

const composer = (page: Page) => page.getByRole('textbox', { name: 'Ask Loomwell' })
const press = (page: Page, name: string) => page.getByRole('button', { name }).first().click()
const chip = (page: Page) => page.getByLabel('Selected local folder')

/** Opens the dialog of a new chat that asks for a folder. */
async function openDialog(page: Page): Promise<Page> {
  await press(page, 'Composer options')
  await press(page, 'Computer')
  await press(page, 'Add Folder')
  return program.findWindow('Add folder')
}

async function chooseFolder(dialog: Page) {
  // Goes where a person would click their way to.
  await dialog.evaluate((path) => Reflect.get(globalThis, 'open')(path), folder)
  await dialog.getByText(folder).waitFor()
  await closeDialog(dialog, 'Add folder')
}

const newestConnection = () => [...deployment.data.localConnections.values()].at(-1)

/** Queues a command as an agent does. */
function runCommand(command: string) {
  const connection = newestConnection()
  if (!connection) throw new Error('No folder is connected')
  return deployment.data.localOperations.run(connection, 'localRunCommand', { command })
}

it('has an agent use every tool in a folder, and repeats nothing after it was killed', async () => {
  const { page } = program
  await press(page, 'New chat')
  await page.getByRole('button', { name: /^Approve mode/ }).click()
  await page.getByRole('option', { name: 'Full access' }).click()
  await chooseFolder(await openDialog(page))
  await chip(page).getByText('Photos').waitFor()
  await composer(page).fill('Try every tool')
  await page.keyboard.press('Enter')
  const rows = page.getByRole('table').getByRole('row')
  // One row after the other comes, and each says later how it ended.
  const done = async () => (await rows.allInnerTexts()).filter((row) => /done/.test(row))
  await expect.poll(done, { timeout: 100_000 }).toHaveLength(7)
  expect(readdirSync(folder)).toHaveLength(1)

  const { outcome } = runCommand('echo x >> log; sleep 25')
  await expect.poll(() => existsSync(join(folder, 'log'))).toBe(true)
  await program.kill()
  program = await user.run()
  await composer(program.page).waitFor()
  expect(await outcome).toEqual({ state: 'uncertain' })
  expect(readFileSync(join(folder, 'log'), 'utf8')).toBe('x\n')
})

it('connects nothing to a chat that was begun while the dialog was open', async () => {
  const { page } = program
  await press(page, 'New chat')
  const dialog = await openDialog(page)
  await composer(page).fill('Sort these photos')
  await press(page, 'Q1 launch: what is still open?')
  await chooseFolder(dialog)
  await page
    .getByText('Chat changed while folder setup was open. Nothing was connected to the new Chat.')
    .waitFor()
  await expect.poll(() => newestConnection()?.active).toBe(false)

  await press(page, 'Sort these photos')
  await chooseFolder(await openDialog(page))
  await chip(page).getByText('Photos').waitFor()
  const prepared = deployment.traffic
    .to('POST', '/v1/local-bridge/prepare-conversation')
    .map(({ body }) => (body as { conversation_id: string }).conversation_id)
  expect(prepared.at(-1)).toBe(prepared.at(-2))
})
