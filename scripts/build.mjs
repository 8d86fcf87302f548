/** Builds the pages, the bridge script and the main process, unless nothing has changed since. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ensurePackages, main, root, SetupError } from './setup.mjs'

/** By the folder that each of them fills. */
const CONFIGS = {
  renderer: 'vite.config.ts',
  preload: 'vite.preload.config.ts',
  main: 'vite.main.config.ts',
}
const SOURCES = [
  'src',
  'packages',
  'package.json',
  'package-lock.json',
  'vite.firstFiles.ts',
  ...Object.values(CONFIGS),
]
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
  await buildInto(join(root, 'dist'))
  writeFileSync(STAMP, sources)
}

export async function buildInto(folder) {
  const built = await inProduction(async () => {
    const vite = await import('vite')
    return Promise.allSettled(
      Object.entries(CONFIGS).map(([name, configFile]) =>
        vite.build({
          configFile: join(root, configFile),
          logLevel: 'warn',
          build: { outDir: join(folder, name), license: { fileName: 'licences.md' } },
        }),
      ),
    )
  })
  const failure = built.find((result) => result.status === 'rejected')
  if (failure)
    throw new SetupError(`The build failed: ${failure.reason?.message ?? failure.reason}`)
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
