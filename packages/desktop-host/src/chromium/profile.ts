import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { mkdir, mkdtemp } from 'node:fs/promises'
import { hostname } from 'node:os'
import { dirname, join } from 'node:path'

const PREFERENCES = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  // No page puts a file on the disk without a question.
  download: { prompt_for_download: true },
  extensions: { block_external_extensions: true },
  history: { saving_disabled: true },
  // The second would ask the browser's maker about each password.
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  translate: { enabled: false },
}

/**
 * Folders in which the browser would note which pages were open, and what stood in their fields. The last two would
 * hold 4 MB of statistics for each window.
 */
const DIARIES = [
  'Default/Sessions',
  'segmentation_platform',
  'BrowserMetrics',
  'DeferredBrowserMetrics',
]

/** Where long messages between pages and program lie for a moment. A killed program leaves them there. */
export const MESSAGE_FOLDER = 'messages'
/** Profiles that last as long as one document is printed. */
const PASSING_PROFILES = 'passing'
const LEFT_BEHIND = [MESSAGE_FOLDER, 'Default/File System']

const preferencesOf = (profileDirectory: string) => join(profileDirectory, 'Default/Preferences')

/** No browser has run with it yet. */
export const isNewProfile = (profileDirectory: string): boolean =>
  !existsSync(preferencesOf(profileDirectory))

/**
 * The program's pages may do what a program may, and call deployments on this machine and in its networks.
 * Granted over the debugging pipe, these rights would hold for all that the pages frame.
 */
const RIGHTS = [
  'clipboard',
  'notifications',
  'local_network_access',
  'local_network',
  'loopback_network',
]

/**
 * A new profile starts without the browser's own offers to save passwords and addresses, and so does one
 * whose file is damaged. In a used one the windows with addresses of this host find their places again.
 */
export function prepareProfile(profileDirectory: string, host: string): void {
  const file = preferencesOf(profileDirectory)
  const used = read(file)
  try {
    for (const name of [...LEFT_BEHIND, ...passingProfilesLeftBehind(profileDirectory)]) {
      rmSync(join(profileDirectory, name), { recursive: true, force: true })
    }
    releaseFromOtherComputer(join(profileDirectory, 'SingletonLock'))
    for (const name of DIARIES) blockFolder(join(profileDirectory, name))
    // Of a damaged one the browser tells in a window of its own, in front of the program's.
    const state = join(profileDirectory, 'Local State')
    if (!read(state)) rmSync(state, { force: true })
    const preferences = used ?? structuredClone<Record<string, unknown>>(PREFERENCES)
    const isRenamed = renamePlaces(preferences, host)
    const isGranted = grantRights(preferences, host)
    if (!used || isRenamed || isGranted) write(file, preferences)
  } catch (error) {
    console.warn('[desktop-host] the browser starts with settings of its own:', error)
  }
}

/** Those of this process may be in use while the browser is started again. */
function passingProfilesLeftBehind(profileDirectory: string): string[] {
  const folder = join(profileDirectory, PASSING_PROFILES)
  if (!existsSync(folder)) return []
  return readdirSync(folder)
    .filter((name) => name !== String(process.pid))
    .map((name) => join(PASSING_PROFILES, name))
}

/** Makes an empty profile. Should the program be killed, it goes with the next start. */
export async function makePassingProfile(profileDirectory: string): Promise<string> {
  const folder = join(profileDirectory, PASSING_PROFILES, String(process.pid))
  await mkdir(folder, { recursive: true, mode: 0o700 })
  return mkdtemp(`${folder}/`)
}

/**
 * The mark of a running browser comes along when somebody copies their files to a new computer, and outlasts a crash
 * when they rename theirs. The next browser would take the profile for one in use elsewhere, and never start.
 */
function releaseFromOtherComputer(mark: string) {
  try {
    const [computer] = readlinkSync(mark).split(/-\d+$/)
    if (computer !== hostname()) rmSync(mark)
  } catch {
    // Nobody has left one.
  }
}

/** The browser does without a folder where a file has its name. */
function blockFolder(path: string) {
  if (statSync(path, { throwIfNoEntry: false })?.isFile()) return
  rmSync(path, { recursive: true, force: true })
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  writeFileSync(path, '')
}

function read(file: string): Record<string, unknown> | null {
  try {
    const preferences: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return isRecord(preferences) ? preferences : null
  } catch {
    return null
  }
}

/** A file that is only half written would cost the person all that the browser remembers. */
function write(file: string, preferences: unknown) {
  const unfinished = `${file}.unfinished`
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  writeFileSync(unfinished, JSON.stringify(preferences), { mode: 0o600 })
  renameSync(unfinished, file)
}

/**
 * The browser files a window's place under its address split at the dots, and looks for it under the whole
 * address. Returns whether there was anything to rename.
 */
function renamePlaces(preferences: unknown, host: string): boolean {
  const places = entry(entry(preferences, 'browser'), 'app_window_placement')
  const [top = '', ...rest] = host.split('.')
  const end = rest.pop()
  const filed = rest.reduce(entry, entry(places, top))
  if (!isRecord(places) || !isRecord(filed)) return false
  for (const [name, place] of Object.entries(filed)) {
    if (name.startsWith(`${end}_`)) places[[top, ...rest, name].join('.')] = place
  }
  delete places[top]
  return true
}

/** Returns whether anything was missing. */
function grantRights(preferences: Record<string, unknown>, host: string): boolean {
  const site = `http://${host}:80,*`
  const exceptions = ['profile', 'content_settings', 'exceptions'].reduce(openEntry, preferences)
  const missing = RIGHTS.map((name) => openEntry(exceptions, name)).filter(
    (sites) => entry(sites[site], 'setting') !== 1,
  )
  for (const sites of missing) sites[site] = { setting: 1 }
  return missing.length > 0
}

function openEntry(record: Record<string, unknown>, name: string): Record<string, unknown> {
  const found = record[name]
  return isRecord(found) ? found : (record[name] = {})
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const entry = (record: unknown, name: string): unknown =>
  isRecord(record) ? record[name] : undefined
