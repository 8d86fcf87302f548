import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Locator } from 'playwright-core'
import { WITHOUT_CARD } from './browser'
import { person } from './dictation'
import { eventually } from './eventually'

/** Another program with one text field. */
export interface Editor {
  field: Locator
  /** Gives it the focus. */
  activate(): Promise<void>
  close(): Promise<void>
}

export async function openEditor(): Promise<Editor> {
  const profile = mkdtempSync(join(tmpdir(), 'editor-'))
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: process.env.LOOMWELL_BROWSER ?? '/usr/bin/chromium',
    headless: false,
    args: [
      '--ozone-platform=x11',
      '--app=data:text/html,<title>Editor</title><textarea>',
      ...WITHOUT_CARD,
    ],
  })
  const page = await eventually(() => {
    const [first] = browser.pages()
    if (first) return first
    throw new Error('The editor has no window.')
  })
  const field = page.locator('textarea')
  async function activate() {
    await eventually(() => person('search', '--name', '^Editor$', 'windowactivate', '--sync'))
    await field.focus()
  }
  await activate()
  return {
    field,
    activate,
    async close() {
      await browser.close()
      rmSync(profile, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}
