import { createPageWriter } from '@loomwell/app-html'
import { diffLines } from 'diff'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { framedPage } from '@renderer/features/documents/frames/framedPage'
import captureScript from '@renderer/features/documents/livePage/capture.js?raw'
import { PAGES } from './sampleLivePages'
import { startBrowser } from './webPage'

const ADDRESS = 'http://program.localhost/'
const PROGRAM = `<!doctype html><iframe style="width:900px;height:600px" sandbox="allow-forms allow-scripts"></iframe>
  <script>const told = []; addEventListener('message', ({ data }) => told.push(data))</script>`

let browser: Browser
beforeAll(async () => {
  browser = await startBrowser()
})
afterAll(() => browser.close())

/** Those that earlier tests have left: each new one takes processes of its own. */
const left: Page[] = []
async function openPage() {
  const page = left.pop() ?? (await browser.newPage())
  await page.route(ADDRESS, (route) => route.fulfill({ body: PROGRAM, contentType: 'text/html' }))
  await page.goto(ADDRESS)
  return page
}

const changedLines = (was: string, now: string) =>
  diffLines(was, now).reduce((sum, { removed, count }) => sum + (removed ? count : 0), 0)

test.concurrent.for(Object.entries(PAGES))(
  'only what was done is written: %s',
  async ([, { html, act, lines, waitMs = 800, holds = [], never }], { expect }) => {
    const page = await openPage()
    await page
      .locator('iframe')
      .evaluate(
        (frame, text) => frame.setAttribute('srcdoc', text),
        framedPage(html, captureScript),
      )
    const told = () => page.evaluate<{ type: string; html: string }[]>('told')
    await page.waitForTimeout(waitMs)
    expect((await told()).filter(({ html: change }) => change !== undefined)).toEqual([])

    await act(page.frameLocator('iframe'))
    const last = async (type: string) => (await told()).findLast((each) => each.type === type)?.html
    await expect.poll(() => last('lw:commit')).toBeTruthy()
    await page.waitForTimeout(900)
    const write = createPageWriter(html, (await last('lw:before')) ?? '')
    const written = write?.((await last('lw:commit')) ?? '') ?? ''
    expect(written).not.toBe(html)
    expect(changedLines(html, written)).toBeLessThanOrEqual(lines)
    for (const part of holds) expect(written).toContain(part)
    if (never) expect(written).not.toContain(never)
    left.push(page)
  },
)
