import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { eventually } from './eventually'

/**
 * The page of a test is gone before it pays off to compile its scripts a second time, for speed: a tenth of all work.
 * What is measured runs as people have it.
 */
export const COMPILE_ONCE = process.env.VITEST ? ['--js-flags=--max-opt=1'] : []

/**
 * On a virtual display, a browser builds up a graphics card in software, only to find out that it draws without one:
 * a fifth of the work of a start.
 */
export const WITHOUT_CARD = process.env.VITEST ? ['--disable-gpu'] : []

/**
 * Starts a browser that tests can take hold of. It takes what they type before a busy machine has painted the page,
 * which it would ignore otherwise.
 */
export const WITHIN_REACH = [
  '--remote-debugging-port=0',
  '--allow-pre-commit-input',
  ...COMPILE_ONCE,
  ...WITHOUT_CARD,
]

/** Where a browser writes how it can be reached. What an earlier one wrote there has to go first. */
export const portFileOf = (profile: string): string => join(profile, 'DevToolsActivePort')

/** The port of such a browser, which may still be starting. */
const portOf = (profile: string) =>
  eventually(async () => {
    const [line] = /^\d+\n/.exec(await readFile(portFileOf(profile), 'utf8')) ?? []
    if (line) return Number(line)
    throw new Error('The browser has not said yet how it can be reached.')
  })

/** Takes hold of that browser. */
export async function connectToBrowser(profile: string): Promise<Browser> {
  return chromium.connectOverCDP(`http://127.0.0.1:${await portOf(profile)}`)
}

/** Whether this is a main window. The pill and the meeting bar come whenever they like, with files of their own. */
export function isMainWindow(page: Page): boolean {
  const { host, pathname } = new URL(page.url())
  return host.startsWith('app.loomwell.localhost') && !pathname.endsWith('.html')
}

/**
 * Resolves when that browser shows a PDF with this name. Whoever takes hold of it before, while its viewer is being
 * loaded, leaves that half loaded for good.
 */
export async function pdfShown(profile: string, name = '.pdf'): Promise<void> {
  const address = `http://127.0.0.1:${await portOf(profile)}/json/list`
  await eventually(async () => {
    const parts = (await (await fetch(address)).json()) as { type: string; url: string }[]
    const hasPages = parts.some(({ type, url }) => type === 'iframe' && url.includes(name))
    if (!hasPages) throw new Error('The PDF is not there.')
  })
}
