/*
 * Decides what a macOS build may do with the feed's answer: nothing, point the user to a manual
 * download, or download it. The checks run from general to specific, and an answer that fails one
 * throws, which the caller treats as a failed check.
 */
import type { UpdateCheck } from '@loomwell/desktop-host'
import { having, listOf, safeInteger, text } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { SIGNING_GENERATION } from '@shared/releaseIdentity'

export type MacUpdate =
  | { type: 'none' }
  /** Signed under another generation: this build may not replace itself by it. */
  | { type: 'manual'; version: string }
  | { type: 'download'; check: UpdateCheck }

const isGeneration = safeInteger(1)
const isFileList = listOf(having({ url: text, sha512: text }), 2)

/** Checks what the feed says before anything is downloaded. */
export function readMacUpdate(check: UpdateCheck | null, artifactPrefix: string): MacUpdate {
  const info = isRecord(check?.updateInfo) ? check.updateInfo : {}
  const { version, loomwellSigningGeneration, files } = info
  if (!check || typeof version !== 'string') throw new Error('Invalid update check result.')
  // Comes after the version check, so even an answer without an update must name a version.
  if (!check.isUpdateAvailable) return { type: 'none' }

  if (!isGeneration(loomwellSigningGeneration)) {
    throw new Error('Missing or invalid signing generation.')
  }
  // Returns before the files are looked at, as a manual download does not use them.
  if (loomwellSigningGeneration !== SIGNING_GENERATION) return { type: 'manual', version }

  // The order counts: with prefix "App" and version 2.1.0 the first file must be
  // App-2.1.0-arm64.zip and a second one the dmg. A zip alone passes, a dmg alone does not.
  const names = ['zip', 'dmg'].map((kind) => `${artifactPrefix}-${version}-arm64.${kind}`)
  const isExpected =
    isFileList(files) &&
    files.length > 0 &&
    files.every(({ url, sha512 }, at) => url === names[at] && isValidSha512(sha512))
  if (!isExpected) throw new Error('Invalid update payload metadata.')
  return { type: 'download', check }
}

/** The canonical Base64 text of 64 bytes. */
const isValidSha512 = (digest: string): boolean =>
  /^[A-Za-z0-9+/]{86}==$/.test(digest) &&
  Buffer.from(digest, 'base64').toString('base64') === digest
