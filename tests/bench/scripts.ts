import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { openWebSite } from '../pages/webPage'
import { signIn } from '../support/signIn'

const PAGES = fileURLToPath(new URL('../../dist/renderer', import.meta.url))

export interface ScriptFigures {
  /** The JavaScript loaded until the screen stands, compressed, in KB. */
  signInScreen: number
  workspace: number
}

export async function measureScripts(): Promise<ScriptFigures> {
  const site = await openWebSite()
  try {
    const page = await site.visit()
    const signInScreen = await loadedKilobytes(page)
    await signIn(page)
    return { signInScreen, workspace: await loadedKilobytes(page) }
  } finally {
    await site.close()
  }
}

async function loadedKilobytes(page: Page): Promise<number> {
  await page.waitForLoadState('networkidle')
  const paths = await page.evaluate<string[]>(
    `performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname)`,
  )
  const scripts = [...new Set(paths)].filter((path) => path.endsWith('.js'))
  const sizes = scripts.map(async (path) => gzipSync(await readFile(join(PAGES, path))).length)
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1000
}
