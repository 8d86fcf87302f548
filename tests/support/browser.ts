import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { eventually } from './eventually'

/** Where a browser writes how it can be reached. What an earlier one wrote there has to go first. */
export const portFileOf = (profile: string): string => join(profile, 'DevToolsActivePort')

/** Takes hold of a browser that is being started with `--remote-debugging-port=0`. */
export async function connectToBrowser(profile: string): Promise<Browser> {
  const port = await eventually(async () => {
    const [line] = /^\d+\n/.exec(await readFile(portFileOf(profile), 'utf8')) ?? []
    if (line) return Number(line)
    throw new Error('The browser has not said yet how it can be reached.')
  })
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`)
}
