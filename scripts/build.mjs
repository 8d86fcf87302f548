/** Builds the pages, the bridge script and the main process, unless nothing has changed since. */
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensurePackages, main, root, SetupError } from './setup.mjs'

const CONFIGS = ['vite.config.ts', 'vite.preload.config.ts', 'vite.main.config.ts']
const SOURCES = ['src', 'packages', 'package.json', 'package-lock.json', ...CONFIGS]
const STAMP = join(root, 'dist/.built-from')

/** Changes whenever a source file was added, removed or written. */
function fingerprint() {
  const hash = createHash('sha1')
  const read = (path) => {
    const entry = statSync(join(root, path), { throwIfNoEntry: false })
    if (!entry) return
    if (entry.isDirectory()) {
      for (const name of readdirSync(join(root, path)).sort()) {
        if (name !== 'node_modules') read(join(path, name))
      }
    } else if (!/\.test\.tsx?$/.test(path)) {
      hash.update(`${path} ${entry.size} ${entry.mtimeMs}\n`)
    }
  }
  SOURCES.forEach(read)
  return hash.digest('hex')
}

function lastBuild() {
  try {
    return readFileSync(STAMP, 'utf8')
  } catch {
    return null
  }
}

export async function build() {
  const sources = fingerprint()
  if (lastBuild() === sources) return
  console.log('Building …')
  const built = await inProduction(buildAll)
  const failure = built.find((result) => result.status === 'rejected')
  if (failure)
    throw new SetupError(`The build failed: ${failure.reason?.message ?? failure.reason}`)
  mkdirSync(join(root, 'dist'), { recursive: true })
  writeFileSync(STAMP, sources)
}

async function buildAll() {
  const vite = await import('vite')
  return Promise.allSettled(
    CONFIGS.map((configFile) =>
      vite.build({ configFile: join(root, configFile), logLevel: 'warn' }),
    ),
  )
}

/** Libraries are built for use, while what runs afterwards keeps the environment that it had. */
async function inProduction(work) {
  const { NODE_ENV } = process.env
  process.env.NODE_ENV = 'production'
  try {
    return await work()
  } finally {
    if (NODE_ENV === undefined) delete process.env.NODE_ENV
    else process.env.NODE_ENV = NODE_ENV
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await main(async () => {
    ensurePackages()
    await build()
  })
}
