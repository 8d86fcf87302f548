import { execFile } from 'node:child_process'
import { verify } from 'node:crypto'
import { promisify } from 'node:util'
import { gather } from '../../gather'
import type { UpdateFeed } from '../../host'

const run = promisify(execFile)

const PATIENCE_MS = 30_000

/** The newest version of a channel. */
export interface Release {
  version: string
  file: { url: string; size: number; sha512: string }
}

/**
 * Reads what `npm run package` has written and somebody has put on the release site. Null when it wasn't the
 * publisher: others may have got at that site.
 */
export async function readFeed({ url, channel, publicKey }: UpdateFeed): Promise<Release | null> {
  const name = `${channel}-linux-${process.arch}.json`
  const address = `${url}/${name}`
  const response = await fetch(address, {
    headers: { 'cache-control': 'no-cache' },
    signal: AbortSignal.timeout(PATIENCE_MS),
  })
  if (!response.ok) throw new Error(`The feed answers ${response.status}.`)
  const content = response.body && (await gather(response.body))
  const { feed, signatures } = JSON.parse(String(content)) as Record<string, unknown>
  if (typeof feed !== 'string' || !isSigned(feed, signatures, publicKey)) return null
  const { name: signedName, version, files } = JSON.parse(feed) as Record<string, unknown>
  // Another channel has the same publisher.
  if (signedName !== name) return null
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

/** The publisher may have several keys, of which this program knows one. */
const isSigned = (feed: string, signatures: unknown, publicKey: string): boolean =>
  Array.isArray(signatures) &&
  signatures.some((signature) =>
    verify(null, Buffer.from(feed), publicKey, Buffer.from(String(signature), 'base64')),
  )

/** For Debian "1.0.0-beta" would come after "1.0.0". */
const debian = (version: string) => version.replace('-', '~')

export const isNewer = (version: string, than: string): Promise<boolean> =>
  run('dpkg', ['--compare-versions', debian(version), 'gt', debian(than)]).then(
    () => true,
    () => false,
  )
