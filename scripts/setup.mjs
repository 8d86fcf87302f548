/** Brings a fresh clone to the point where the program can be built and run. */
import { execFile, spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

export class SetupError extends Error {}

/** Runs a program and shows what it prints; a failing one ends the setup. */
export function run(command, args, options = {}) {
  // Ctrl+C reaches that program as well, which may take a while to clean up behind itself.
  const wait = () => {}
  process.on('SIGINT', wait)
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  process.off('SIGINT', wait)
  if (error) throw new SetupError(`${command} could not be started: ${error.message}`)
  if (status !== 0) throw new SetupError(`"${[command, ...args].join(' ')}" failed.`)
}

/** Runs a program beside others. Resolves to what it has printed if it fails, else to an empty text. */
export const runBeside = (command, args, options) =>
  new Promise((resolve) => {
    const all = { cwd: root, maxBuffer: Infinity, ...options }
    execFile(command, args, all, (error, output, errors) =>
      resolve(error ? (output + errors).trim() || error.message : ''),
    )
  })

/** Whether everything was installed since the lock file changed, and is still there. */
function hasPackages() {
  const installed = join(root, 'node_modules/.package-lock.json')
  const wanted = join(root, 'package-lock.json')
  if (!existsSync(installed) || statSync(installed).mtimeMs < statSync(wanted).mtimeMs) return false
  const { packages } = JSON.parse(readFileSync(wanted, 'utf8'))
  return Object.entries(packages).every(
    ([path, { optional, devOptional }]) => optional || devOptional || existsSync(join(root, path)),
  )
}

export function ensurePackages() {
  if (hasPackages()) return
  console.log('Installing packages …')
  // Some packages ask for a newer Node.js than they need.
  // What was downloaded before has not changed since: the lock file says what it must hold.
  run('npm', ['ci', '--prefer-offline', '--no-audit', '--no-fund', '--loglevel=error'])
}

const isExecutable = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

export function findOnPath(names) {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
}

function findBrowser() {
  const names = readFileSync(join(root, 'packages/desktop-host/src/chromium/browserNames.json'))
  return findOnPath(JSON.parse(names))
}

const isDebian = () =>
  existsSync('/etc/os-release') &&
  /\b(debian|ubuntu)\b/.test(readFileSync('/etc/os-release', 'utf8'))

/** The program draws its windows with an installed browser of the Chromium family. */
export function ensureBrowser() {
  const chosen = process.env.LOOMWELL_BROWSER
  if (chosen) {
    const browser = isExecutable(chosen) ? chosen : findOnPath([chosen])
    if (browser) return browser
    throw new SetupError(`LOOMWELL_BROWSER names "${chosen}", which cannot be run.`)
  }
  // Elsewhere browsers are not on the path; the program knows their usual places.
  if (process.platform !== 'linux') return undefined
  const found = findBrowser() ?? installBrowser()
  if (found) return found
  throw new SetupError(
    'No browser of the Chromium family was found. Install Chromium, Chrome, Edge or Brave, or name one in LOOMWELL_BROWSER.',
  )
}

function installBrowser() {
  if (!isDebian()) return undefined
  if (process.getuid?.() !== 0) {
    throw new SetupError('Chromium is missing. Install it with: sudo apt-get install chromium')
  }
  console.log('Installing Chromium …')
  run('apt-get', ['update', '-qq'])
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium'])
  return findBrowser()
}

/** The tools that build the program end in riddles with an older one, and so do packages that it has installed. */
function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  const [neededMajor, neededMinor] = major < 21 ? [20, 19] : [22, 12]
  if (major > neededMajor || (major === neededMajor && minor >= neededMinor)) return
  throw new SetupError(
    `Node.js ${neededMajor}.${neededMinor} or newer is needed, and this is ${process.versions.node}. Get a newer one from https://nodejs.org`,
  )
}

/** Runs a script's main function and words its failure for a person. */
export async function main(script) {
  try {
    checkNode()
    await script()
  } catch (error) {
    console.error(error instanceof SetupError ? `\n${error.message}` : error)
    process.exitCode = 1
  }
}
