import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { signIn } from '../support/signIn'
import {
  closeDialog,
  createUser,
  invoke,
  type RunningProgram,
  type UserOfProgram,
} from './runProgram'

let deployment: SampleDeployment
let user: UserOfProgram
let program: RunningProgram
let home: string
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'home-'))
  vi.stubEnv('HOME', home)
  // Without a desktop to ask, the program shows its own file dialog.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nonexistent')
  ;[deployment, user] = await Promise.all([createSampleDeployment(), createUser()])
  program = await user.run(`--deployment=${deployment.origin}`)
  await signIn(program.page)
})
afterAll(async () => {
  await user.close()
  await deployment.close()
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, force: true })
})

/** In the place of one that is missing, the browser prints a picture of its own, as small as a letter. */
const PICTURE = /^%PDF-[^]*\/Width \d{3}/

const previewFolders = () => readdir(join(user.dataDirectory, 'previews'))

/** The program clears up behind each preview. */
async function leave(preview: Page) {
  await preview.close()
  await expect.poll(previewFolders).toEqual([])
}

it('shows a document as it will be printed, exports it, and clears up behind itself', async () => {
  const html = `<!doctype html>
    <style>@page { size: 600px 400px; margin: 0 } body { background: #1f6f5c; color: white }</style>
    <h1>Q3 Report</h1>`
  await invoke(program.page, 'loomwell_print_document', {
    request: { html, title: 'Q3 Report: draft' },
  })
  const preview = await program.findWindow('Q3 Report: draft — Preview (Ctrl+S to export)')
  expect(await previewFolders()).toHaveLength(1)

  await preview.keyboard.press('Control+s')
  const dialog = await program.findWindow('Export PDF')
  expect(await dialog.locator('input').inputValue()).toBe('Q3_Report__draft.pdf')
  await closeDialog(dialog, 'Save')
  const exported = () => readFile(join(home, 'Q3_Report__draft.pdf'), 'latin1').catch(() => '')
  await expect.poll(exported).toMatch(/^%PDF-[^]*MediaBox \[0 0 450 300\]/)

  await leave(preview)
})

it('prints a document with its pictures, and saves it as a file', async () => {
  const { page } = program
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Packaging.md')
  await page.getByRole('option', { name: 'Packaging.md' }).first().click()
  await page.getByRole('complementary').locator('.message-content img').waitFor()
  const saved = (name: string) => readFile(join(home, name), 'latin1').catch(() => '')

  const choose = async (name: string) => {
    await page.getByRole('button', { name: 'More options' }).click()
    await page.getByRole('button', { name }).click()
  }
  await choose('Print page')
  const preview = await program.findWindow('Packaging — Preview (Ctrl+S to export)')
  await preview.keyboard.press('Control+s')
  await closeDialog(await program.findWindow('Export PDF'), 'Save')
  await expect.poll(() => saved('Packaging.pdf')).toMatch(PICTURE)
  await leave(preview)

  await choose('Download file')
  await closeDialog(await program.findWindow('Save file'), 'Save')
  await expect.poll(() => saved('Packaging.md')).toMatch(/^# Packaging/)
})

it('prints a deck with a slide on each page', async () => {
  const { page } = program
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch in four')
  await page.getByText('engineering/Launch/Launch in four countries.md').first().click()
  await page.locator('.deck-stage').waitFor()
  await page.getByRole('button', { name: 'More options' }).click()
  await page.getByRole('button', { name: 'Print page' }).click()
  const preview = await program.findWindow('Launch in four countries — Preview (Ctrl+S to export)')
  const [folder = ''] = await previewFolders()
  const file = join(user.dataDirectory, 'previews', folder, 'Launch_in_four_countries.pdf')
  const pdf = await readFile(file, 'latin1')
  // 998 pixels, as near as the browser cuts paper.
  expect(pdf.match(/MediaBox \[0 0 749\.0\d* 546\]/g)).toHaveLength(12)
  expect(pdf).toMatch(PICTURE)
  await leave(preview)
})
