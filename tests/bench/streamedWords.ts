import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import react from '@vitejs/plugin-react'
import { chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { alias } from '../../vite.config'
import { median } from './median'

const WORDS = 400
const ROUNDS = 5

/** What a word of an answer costs, in ms, when so much of the answer stands there already. */
export async function measureStreamedWords(): Promise<{ after2KB: number; after200KB: number }> {
  const script = await buildPage()
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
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

/** One script that brings its styles along. */
async function buildPage(): Promise<string> {
  // What runs the measures has set it for itself.
  process.env.NODE_ENV = 'production'
  const result = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    resolve: { alias },
    build: {
      write: false,
      target: 'es2023',
      rolldownOptions: {
        input: fileURLToPath(new URL('./markdown/page.tsx', import.meta.url)),
        output: { format: 'iife' },
      },
    },
  })
  return (Array.isArray(result) ? result : [result])
    .flatMap((built) => ('output' in built ? built.output : []))
    .map((file) => (file.type === 'chunk' ? file.code : ''))
    .join('\n')
}
