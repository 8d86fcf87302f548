import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { UpdateFeed } from '../../host'

const run = promisify(execFile)

const PATIENCE_MS = 30_000

/** The newest version of a channel. */
export interface Release {
  version: string
  file: { url: string; size: number; sha512: string }
}

/** Reads what `npm run package` has written and somebody has put on the release site. */
export async function readFeed({ url, channel }: UpdateFeed): Promise<Release> {
  const address = `${url}/${channel}-linux-${process.arch}.json`
  const response = await fetch(address, {
    headers: { 'cache-control': 'no-cache' },
    signal: AbortSignal.timeout(PATIENCE_MS),
  })
  if (!response.ok) throw new Error(`The feed answers ${response.status}.`)
  const { version, files } = (await response.json()) as Record<string, unknown>
  const [file] = Array.isArray(files) ? (files as Partial<Release['file']>[]) : []
  const { url: place, size, sha512 } = file ?? {}
  const isSound =
    typeof version === 'string' &&
    // It names a folder.
    /^\d+\.\d+\.\d+(-[a-z\d.]+)?$/.test(version) &&
    typeof place === 'string' &&
    typeof size === 'number' &&
    typeof sha512 === 'string'
  if (!isSound) throw new Error('The feed cannot be understood.')
  return { version, file: { url: new URL(place, address).href, size, sha512 } }
}

/** For Debian "1.0.0-beta" would come after "1.0.0". */
const debian = (version: string) => version.replace('-', '~')

export const isNewer = (version: string, than: string): Promise<boolean> =>
  run('dpkg', ['--compare-versions', debian(version), 'gt', debian(than)]).then(
    () => true,
    () => false,
  )
