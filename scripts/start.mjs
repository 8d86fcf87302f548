/**
 * Sets up whatever is missing, builds, and opens the program.
 *   npm start                        with the sample deployment
 *   npm start -- https://my.server   with a deployment of your own
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { build } from './build.mjs'
import { ensureBrowser, ensurePackages, main, root, SetupError } from './setup.mjs'

const SAMPLE_PORT = 8000

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** Answers the sample's process once it listens; what it prints says who can sign in. */
async function startSample() {
  const sample = spawn(process.execPath, [join(root, 'dist/main/sample.js')], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {
      ...process.env,
      SAMPLE_PORT: String(SAMPLE_PORT),
      SAMPLE_PAGES: join(root, 'dist/renderer'),
      SAMPLE_STATE: join(root, '.cache/sample-deployment.json'),
    },
  })
  sample.stdout.pipe(process.stdout)
  const ended = once(sample, 'exit').then(() => {
    throw new SetupError(`The sample deployment could not start on port ${SAMPLE_PORT}.`)
  })
  await Promise.race([once(sample.stdout, 'data'), ended])
  ended.catch(() => undefined)
  return sample
}

await main(async () => {
  const address = process.argv[2]
  ensurePackages()
  const browser = hasDisplay() ? ensureBrowser() : null
  await build()

  const sample = address ? null : await startSample()
  const deployment = address ?? `http://127.0.0.1:${SAMPLE_PORT}`
  if (!browser) {
    console.log(
      `\nThere is no display here. The same interface runs as a web page at ${deployment}`,
    )
    return
  }
  const program = spawn(
    process.execPath,
    [join(root, 'dist/main/index.js'), `--deployment=${deployment}`],
    { cwd: root, stdio: 'inherit', env: { ...process.env, LOOMWELL_BROWSER: browser } },
  )
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal))
  const [code] = await once(program, 'exit')
  sample?.kill()
  process.exitCode = code ?? 0
})
