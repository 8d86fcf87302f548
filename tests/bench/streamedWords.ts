import type { Page } from 'playwright-core'
import { median } from './median'
import { buildPageScript, openBrowser } from './pageScript'

const WORDS = 400
const ROUNDS = 5

/** What a word of an answer costs, in ms, when so much of the answer stands there already. */
export async function measureStreamedWords(): Promise<{ after2KB: number; after200KB: number }> {
  const script = await buildPageScript('./markdown/page.tsx')
  const browser = await openBrowser()
  try {
    const page = await browser.newPage()
    await page.addScriptTag({ content: script })
    return { after2KB: await measure(page, 2), after200KB: await measure(page, 200) }
  } finally {
    await browser.close()
  }
}

/** For every word the best of all rounds counts: a busy machine only adds. */
async function measure(page: Page, kilobytes: number): Promise<number> {
  const rounds: number[][] = []
  while (rounds.length < ROUNDS) {
    rounds.push(await page.evaluate<number[]>(`measureWords(${kilobytes}, ${WORDS})`))
  }
  const [first = []] = rounds
  return median(first.map((_, word) => Math.min(...rounds.map((costs) => costs[word] ?? Infinity))))
}
