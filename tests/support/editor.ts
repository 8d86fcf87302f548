import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Locator } from 'playwright-core'
import { person } from './dictation'
import { eventually } from './eventually'

/** Another program, whose one text field has the focus. */
export async function openEditor(): Promise<{ field: Locator; close(): Promise<void> }> {
  const profile = mkdtempSync(join(tmpdir(), 'editor-'))
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: process.env.LOOMWELL_BROWSER ?? '/usr/bin/chromium',
    headless: false,
    args: ['--ozone-platform=x11', '--app=data:text/html,<title>Editor</title><textarea>'],
  })
  const page = await eventually(() => {
    const [first] = browser.pages()
    if (first) return first
    throw new Error('The editor has no window.')
  })
  await eventually(() => person('search', '--name', '^Editor$', 'windowactivate', '--sync'))
  const field = page.locator('textarea')
  await field.focus()
  return {
    field,
    async close() {
      await browser.close()
      rmSync(profile, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}
