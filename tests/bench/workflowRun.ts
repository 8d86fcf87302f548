import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { openWebSite } from '../pages/webPage'
import { signIn } from '../support/signIn'
import { makeNextVisitFirst } from './firstVisit'

/** Each in ms, for a run with 2,000 entries in its log. */
export interface WorkflowRunFigures {
  /** From the click in the Flow Log until its newest line can be read. */
  opening: number
  /** The longest frame while more and more happens. */
  longestFrame: number
}

const ROUNDS = 5
/** Long enough for the page to hear of something new. */
const ROUND_MS = 2500

/** Resolves when the last line of the log has been laid out. */
const OPEN = `(async () => {
  const row = document.querySelector('tr:has(.run-status--running) td a')
  const start = performance.now()
  row.click()
  while (!document.querySelector('.run-trace')?.innerText.includes('Running…'))
    await new Promise(requestAnimationFrame)
  return performance.now() - start
})()`

const WATCH_FRAMES = `
  globalThis.longestFrame = 0
  let last = performance.now()
  const frame = (now) => {
    longestFrame = Math.max(longestFrame, now - last)
    last = now
    requestAnimationFrame(frame)
  }
  requestAnimationFrame(frame)
`

async function measureOpening(page: Page, deployment: SampleDeployment): Promise<number> {
  const times: number[] = []
  while (times.length < ROUNDS) {
    await page.locator('tr:has(.run-status--running) td a').first().waitFor()
    await makeNextVisitFirst(page, deployment)
    times.push(await page.evaluate<number>(OPEN))
    if (times.length < ROUNDS) await page.goBack()
  }
  // A busy machine only adds.
  return Math.min(...times)
}

export async function measureWorkflowRun(): Promise<WorkflowRunFigures> {
  const site = await openWebSite()
  const { data, origin } = site.deployment
  try {
    await fetch(`${origin}/_test/workflow-runs`, {
      method: 'POST',
      body: JSON.stringify({ of: 'maria@northlight.example' }),
      headers: { 'content-type': 'application/json' },
    })
    const run = data.workflowRuns.runs.at(-1)
    if (!run) throw new Error('Nothing has run.')
    const page = await site.visit()
    await signIn(page)
    await page.goto(`${origin}/workflows?view=log`)
    const opening = await measureOpening(page, site.deployment)
    await page.evaluate(WATCH_FRAMES)
    const longest: number[] = []
    while (longest.length < ROUNDS) {
      await page.evaluate('longestFrame = 0')
      for (let step = 0; step < 10; step += 1) data.workflowRuns.step(run)
      await page.waitForTimeout(ROUND_MS)
      longest.push(await page.evaluate<number>('longestFrame'))
    }
    return { opening, longestFrame: Math.min(...longest) }
  } finally {
    await site.close()
  }
}
