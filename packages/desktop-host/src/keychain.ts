import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HostKeychain } from './host'

export interface KeychainOptions {
  /** Under which name the key stands in the system's keychain. */
  service: string
  account: string
  /** Given in development runs only: without a keychain the key is kept in a file there. */
  fallbackDirectory?: () => string
  /** Asks a person who has no keychain yet to make one. Returns whether they did. */
  makeKeyring: () => Promise<boolean>
}

export interface SystemKeychain extends HostKeychain {
  /** It may have asked the person for a password. Until they answer, the process can only be killed. */
  isWaiting(): boolean
}

const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16
/** The first byte of what is encrypted, so that another form can follow one day. */
const FORM = 1

/**
 * The system's keychain holds one random key of the program; texts are encrypted with it. Reading
 * the key takes the keychain a while and may ask the user to unlock it, so it is read once.
 */
export function createKeychain(options: KeychainOptions): SystemKeychain {
  let key: Promise<Buffer> | null = null
  let isWaiting = false

  function getKey(): Promise<Buffer> {
    if (key) return key
    isWaiting = true
    key = readKey(options)
      .catch((error: unknown) => {
        key = null
        throw error
      })
      .finally(() => {
        isWaiting = false
      })
    return key
  }

  return {
    isWaiting: () => isWaiting,
    isAvailable: () =>
      getKey().then(
        () => true,
        () => false,
      ),
    async encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv('aes-256-gcm', await getKey(), nonce)
      const secret = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return new Uint8Array(Buffer.concat([Buffer.of(FORM), nonce, cipher.getAuthTag(), secret]))
    },
    async decrypt(bytes) {
      if (bytes[0] !== FORM || bytes.length < 1 + NONCE_BYTES + TAG_BYTES) {
        throw new Error('This text was not encrypted with the keychain.')
      }
      const nonce = bytes.subarray(1, 1 + NONCE_BYTES)
      const tag = bytes.subarray(1 + NONCE_BYTES, 1 + NONCE_BYTES + TAG_BYTES)
      const decipher = createDecipheriv('aes-256-gcm', await getKey(), nonce)
      decipher.setAuthTag(tag)
      const secret = bytes.subarray(1 + NONCE_BYTES + TAG_BYTES)
      return Buffer.concat([decipher.update(secret), decipher.final()]).toString('utf8')
    },
  }
}

async function readKey(options: KeychainOptions): Promise<Buffer> {
  try {
    return await readSystemKey(options)
  } catch (error) {
    if (!options.fallbackDirectory) throw error
    console.warn(
      '[desktop-host] No keychain answers here. This development run keeps its key in a file that only you can read.',
    )
    return readKeyFile(options.fallbackDirectory())
  }
}

async function readSystemKey({
  service,
  account,
  fallbackDirectory,
  makeKeyring,
}: KeychainOptions): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Left to itself, Linux may answer with a keyring in memory, which forgets the key at the next start.
  const entry = new AsyncEntry(service, account, { linux: { store: 'secret-service' } })
  const known = await entry.getPassword()
  if (known) return Buffer.from(known, 'base64')
  // A development run that had no keychain before goes on with the key of its file.
  const key =
    (fallbackDirectory && (await findKeyFile(fallbackDirectory()))) ?? randomBytes(KEY_BYTES)
  const store = () => entry.setPassword(key.toString('base64'))
  try {
    await store()
  } catch (error) {
    if (fallbackDirectory || !(await makeKeyring())) throw error
    await store()
  }
  return key
}

const keyFileIn = (directory: string) => join(directory, 'development-key')

/** A full disk may have left a file without a key. */
async function findKeyFile(directory: string): Promise<Buffer | null> {
  const path = keyFileIn(directory)
  const known = existsSync(path) ? await readFile(path) : null
  return known?.length === KEY_BYTES ? known : null
}

async function readKeyFile(directory: string): Promise<Buffer> {
  await mkdir(directory, { recursive: true, mode: 0o700 })
  const path = keyFileIn(directory)
  const known = await findKeyFile(directory)
  if (known) return known
  const key = randomBytes(KEY_BYTES)
  const beside = `${path}.tmp`
  try {
    await writeFile(beside, key, { mode: 0o600 })
    await rename(beside, path)
  } catch (error) {
    await rm(beside, { force: true })
    throw error
  }
  return key
}
