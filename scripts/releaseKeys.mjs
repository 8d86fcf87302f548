/** The keys by which installed programs know that an update comes from whoever has published them. */
import { createPublicKey, generateKeyPairSync, sign } from 'node:crypto'
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { root } from './setup.mjs'

const CONFIG = process.env.XDG_CONFIG_HOME || join(homedir(), '.config')

/** What everybody may see goes into every package; what nobody may see stays outside the project. */
export const KEY_FILES = {
  publicFile: join(root, 'scripts/releaseKey.pem'),
  privateFile: join(CONFIG, 'loomwell-release-keys.pem'),
}

const PEM = { type: 'spki', format: 'pem' }

const readText = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '')

/**
 * All private keys sign, the replaced ones too: an installed program may know any of them. There are none on
 * a machine that lacks the newest.
 */
export function readKeys({ publicFile, privateFile } = KEY_FILES) {
  const publicKey = readText(publicFile)
  const privateKeys = readText(privateFile).match(/-----BEGIN[^]+?-----END.+/g) ?? []
  const isComplete = privateKeys.some((key) => createPublicKey(key).export(PEM) === publicKey)
  return { publicKey, privateKeys: isComplete ? privateKeys : [] }
}

export function makeKey({ publicFile, privateFile } = KEY_FILES) {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  mkdirSync(dirname(privateFile), { recursive: true })
  // A copy that went through a form may lack the end of its last line.
  const text = `\n${privateKey.export({ type: 'pkcs8', format: 'pem' })}`
  appendFileSync(privateFile, text, { mode: 0o600 })
  writeFileSync(publicFile, publicKey.export(PEM))
}

/** One file, so that a feed never stands on the site with the signature of another. */
export function signFeed(feed, privateKeys) {
  const signatures = privateKeys.map((key) => sign(null, Buffer.from(feed), key).toString('base64'))
  return `${JSON.stringify({ feed, signatures }, null, 2)}\n`
}
