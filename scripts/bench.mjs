/**
 * Measures what must stay quick and small, and fails when a limit is not kept.
 *   npm run bench            all of it
 *   npm run bench palette    one group
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from './build.mjs'
import { ensureBrowser, ensurePackages, main, root } from './setup.mjs'

const WIDTHS = [42, 24, 14]

const figure = (value, unit) => {
  const digits = value >= 100 ? 0 : value >= 10 ? 1 : 2
  return `${value.toFixed(digits)} ${unit}`
}

const print = (cells, end) =>
  console.log(cells.map((cell, column) => cell.padEnd(WIDTHS[column])).join('') + end)

/** Returns whether the limit is kept. */
function show({ name, result, spread, unit, atMost, atLeast }) {
  const isKept = atMost === undefined ? result >= atLeast : result <= atMost
  const limit = atMost === undefined ? `at least ${atLeast} ${unit}` : `${atMost} ${unit}`
  const rounds = spread ? ` (${spread.map((end) => end.toFixed(2)).join('–')})` : ''
  print([name, figure(result, unit) + rounds, limit], isKept ? 'ok' : 'not kept')
  return isKept
}

/** Nothing is drawn here, so the styles of what is measured have no meaning. */
const withoutStyles = {
  name: 'without-styles',
  enforce: 'pre',
  resolveId: (id) => (id.endsWith('.css') ? '\0styles' : null),
  load: (id) => (id === '\0styles' ? '' : null),
}

/** Runs in a process of its own, so that what the measured programs print stays out of the table. */
async function measure() {
  const { loadConfigFromFile, runnerImport } = await import('vite')
  const command = { command: 'serve', mode: 'production' }
  const { config } = await loadConfigFromFile(command, join(root, 'vite.config.ts'))
  const { resolve, define } = config
  await runnerImport(join(root, 'tests/bench/run.ts'), {
    resolve,
    define,
    plugins: [withoutStyles],
  })
}

async function printTable(wanted) {
  ensurePackages()
  const browser = ensureBrowser()
  await build()
  print(['', 'result', 'limit'], '')
  const measuring = fork(fileURLToPath(import.meta.url), wanted ? [wanted] : [], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    env: { ...process.env, LOOMWELL_BROWSER: browser },
  })
  let areKept = true
  measuring.on('message', ({ measures = [], failure }) => {
    if (failure) console.error(failure)
    areKept = measures.map(show).every(Boolean) && !failure && areKept
  })
  const [code] = await once(measuring, 'exit')
  if (code !== 0) console.error('The measuring ended early.')
  if (!areKept || code !== 0) process.exitCode = 1
}

await main(() => (process.send ? measure : printTable)(process.argv[2]))
