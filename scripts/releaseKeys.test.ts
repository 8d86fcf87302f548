/*
 * Replaces a key pair in a temporary folder and checks that the old and the new public key both
 * accept the same signed feed. Then it pairs the newest public key with a private file that lacks
 * its partner.
 */
import { verify } from 'node:crypto'
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { makeKey, readKeys, signFeed } from './releaseKeys.mjs'

it('signs for those, too, who know a replaced key, but not on a machine that lacks the new one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'keys-'))
  const at = (name: string) => join(folder, name)
  // The folders above the private file do not exist yet, so makeKey has to create them.
  const files = { publicFile: at('public'), privateFile: at('not/yet/there') }
  makeKey(files)
  const before = readKeys(files)
  // The private file grows while the public one is overwritten, so the second read yields two
  // private keys.
  makeKey(files)
  const after = readKeys(files)

  const { feed, signatures } = JSON.parse(signFeed('Grüße', after.privateKeys)) as {
    feed: string
    signatures: string[]
  }
  const isKnownTo = ({ publicKey }: typeof after) =>
    signatures.some((each) =>
      verify(null, Buffer.from(feed), publicKey, Buffer.from(each, 'base64')),
    )
  expect(before.publicKey).not.toBe(after.publicKey)
  expect([before, after].map(isKnownTo)).toEqual([true, true])
  expect(statSync(files.privateFile).mode & 0o777).toBe(0o600)

  const elsewhere = { publicFile: files.publicFile, privateFile: at('old') }
  makeKey({ ...elsewhere, publicFile: at('other') })
  expect(readKeys(elsewhere)).toEqual({ publicKey: after.publicKey, privateKeys: [] })
  rmSync(folder, { recursive: true })
})
