import { SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { openWebSite } from '../pages/webPage'

const FILES = 10_000
const ROUNDS = 5
const QUERIES = ['launch plan', 'meeting notes 42', 'rsl prices', 'q3', 'zzz', 'settings']

export interface PaletteFigures {
  /** What a key press costs, in ms, until the list shows its answer. */
  median: number
  percentile95: number
}

/** Types into the command palette of a person who can open 10,000 files. */
export async function measurePalette(): Promise<PaletteFigures> {
  const site = await openWebSite()
  try {
    // The first folder that is asked for holds them all.
    const answer = { status: 200, body: { entries: Array.from({ length: FILES }, fileEntry) } }
    site.deployment.faults.add({ path: '/v1/knowledge/tree', answer })
    const page = await site.visit()
    await page.getByLabel('Email').fill('maria@northlight.example')
    await page.getByLabel('Password').fill(SAMPLE_PASSWORD)
    await page.keyboard.press('Enter')
    await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
    await page.keyboard.press('Control+k')
    await waitForFiles(page)
    const costs = (await typeAll(page)).toSorted((one, other) => one - other)
    const at = (share: number) => costs[Math.floor(costs.length * share)] ?? NaN
    return { median: at(0.5), percentile95: at(0.95) }
  } finally {
    await site.close()
  }
}

const SUBJECTS = ['Meeting notes', 'Reseller prices', 'Safety test', 'Launch plan', 'Supplier call']

function fileEntry(_: unknown, number: number) {
  const name = `${SUBJECTS[number % SUBJECTS.length]} ${number}.md`
  return { name, path: `workspace/Archive ${number % 200}/${name}`, type: 'document' }
}

/** The last folder has been read when nothing is searched for any more. */
async function waitForFiles(page: Page) {
  await page.keyboard.type('a')
  await page.getByText('Searching…').waitFor({ state: 'detached', timeout: 60_000 })
  await page.keyboard.press('Backspace')
}

/** Measures from the key press until the new list has been laid out. */
const MEASURE = `
  globalThis.keyCosts = []
  let start = 0
  addEventListener('keydown', () => { start = performance.now() }, true)
  addEventListener('input', () => {
    document.body.getBoundingClientRect()
    keyCosts.push(performance.now() - start)
  })
`

/** Types everything again and again, and the best of each key press counts: a busy machine only adds. */
async function typeAll(page: Page): Promise<number[]> {
  await page.evaluate(MEASURE)
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const query of QUERIES) {
      await page.keyboard.type(query, { delay: 40 })
      for (const _ of query) await page.keyboard.press('Backspace', { delay: 20 })
    }
    // Once opened again, it remembers nothing of what was found.
    await page.keyboard.press('Escape')
    await page.keyboard.press('Control+k')
  }
  const costs = await page.evaluate<number[]>('keyCosts')
  const keys = costs.length / ROUNDS
  return costs
    .slice(0, keys)
    .map((_, key) => Math.min(...costs.filter((_, at) => at % keys === key)))
}
