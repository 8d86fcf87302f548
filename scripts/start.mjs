/**
 * Sets up whatever is missing, builds, and opens the program.
 *   npm start                     with the sample deployment
 *   npm start https://my.server   with a deployment of your own
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, openSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from './build.mjs'
import { ensureBrowser, ensurePackages, main, root, SetupError } from './setup.mjs'

const ORPHAN_CHECK_MS = 500
const ANSWER_MS = 5000

const parent = process.ppid

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/**
 * Runs a built program out of reach of Ctrl+C, which would otherwise come twice. Whatever ends this
 * script closes the program's channel, and that ends the program.
 */
function run(program, { args = [], env, output = 'inherit' }) {
  return spawn(process.execPath, [join(root, 'dist/main', program), ...args], {
    cwd: root,
    stdio: ['ignore', output, output, 'ipc'],
    env: { ...process.env, ...env },
    detached: true,
  })
}

/** What the program says of its work would push the names of who can sign in out of sight. */
const LOG = join(root, '.cache/program.log')

/** Begins it anew, also for a program that runs already and goes on writing. */
function openLog() {
  mkdirSync(join(root, '.cache'), { recursive: true })
  writeFileSync(LOG, '')
  return openSync(LOG, 'a')
}

/** The sample deployment of an earlier start that still runs. Another program there may answer anything, or nothing. */
async function findSample() {
  const origin = `http://127.0.0.1:${process.env.SAMPLE_PORT || 8000}`
  const patience = { signal: AbortSignal.timeout(ANSWER_MS) }
  const mails = await fetch(`${origin}/_test/mails`, patience)
    .then((answer) => answer.json())
    .catch(() => null)
  return Array.isArray(mails) ? { origin, process: null } : null
}

/** Resolves once the sample deployment listens and has said who can sign in. */
async function startSample() {
  const sample = run('sample.js', {
    env: {
      SAMPLE_PAGES: join(root, 'dist/renderer'),
      SAMPLE_STATE: join(root, '.cache/sample-deployment.json'),
    },
  })
  const ended = once(sample, 'exit').then(() => {
    throw new SetupError('The sample deployment could not start.')
  })
  const [{ origin }] = await Promise.race([once(sample, 'message'), ended])
  ended.catch(() => undefined)
  return { origin, process: sample }
}

/** Hands on what ends this script, and waits until the other process has ended too. */
async function follow(child) {
  const end = (signal) => {
    clearInterval(orphanCheck)
    child.kill(signal)
  }
  // The shell in which npm runs this script dies of a signal without handing it on.
  const orphanCheck = setInterval(() => {
    if (process.ppid !== parent) end('SIGTERM')
  }, ORPHAN_CHECK_MS)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end)
  const [code] = await once(child, 'exit')
  clearInterval(orphanCheck)
  return code ?? 0
}

/** The program would only say so in its log, behind an empty window. */
function checkAddress(address) {
  const typed = address.includes('://') ? address : `https://${address}`
  const { protocol, hostname, pathname, search, hash } = URL.canParse(typed) ? new URL(typed) : {}
  const isOrigin = pathname === '/' && !search && !hash && !hostname.includes('%')
  if (isOrigin && ['http:', 'https:'].includes(protocol)) return
  throw new SetupError(
    `"${address}" is not the address of a deployment. It looks like https://loomwell.example.`,
  )
}

/** Returns the exit code once everything has ended. */
export async function start(address, env = {}) {
  const isDeveloping = 'LOOMWELL_DEV_SERVER' in env
  if (address) checkAddress(address)
  ensurePackages()
  const browser = hasDisplay() ? ensureBrowser() : undefined
  await build()

  const sample = address ? null : ((await findSample()) ?? (await startSample()))
  const deployment = address ?? sample.origin
  if (!hasDisplay()) {
    console.log(
      `\nThere is no display here. The same interface runs as a web page at ${deployment}`,
    )
    return sample?.process ? follow(sample.process) : 0
  }
  const program = run('index.js', {
    args: [`--deployment=${deployment}`],
    env: { LOOMWELL_BROWSER: browser, ...env },
    output: isDeveloping ? 'inherit' : openLog(),
  })
  let isHandedOver = false
  program.once('message', () => {
    isHandedOver = true
  })
  const code = await follow(program)
  if (isHandedOver && sample?.process) {
    console.log('\nThe program was running already and shows this deployment. Ctrl+C ends it.')
    return follow(sample.process)
  }
  if (isHandedOver) console.log('\nThe program was running already, and its window is in front.')
  sample?.process?.kill()
  if (code !== 0 && !isDeveloping) console.error(`\n${readFileSync(LOG, 'utf8').trim()}`)
  return code
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await main(async () => {
    process.exitCode = await start(process.argv[2])
  })
}
