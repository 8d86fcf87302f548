import type { HostKeychain } from '@loomwell/desktop-host'

/** The keychain is locked or not there; what it keeps may be read later. */
export class KeychainUnavailableError extends Error {
  override readonly name = 'KeychainUnavailableError'
}

/** Texts that only this user on this machine can read, as hexadecimal for JSON files. */
export interface Secrets {
  encryptSecret(plaintext: string): Promise<string>
  decryptSecret(hexCiphertext: string): Promise<string>
}

export function createSecrets(keychain: HostKeychain): Secrets {
  async function requireKeychain() {
    if (await keychain.isAvailable()) return
    throw new KeychainUnavailableError('OS keychain encryption is not available on this platform')
  }
  return {
    async encryptSecret(plaintext) {
      await requireKeychain()
      return Buffer.from(await keychain.encrypt(plaintext)).toString('hex')
    },
    async decryptSecret(hexCiphertext) {
      await requireKeychain()
      return keychain.decrypt(Buffer.from(hexCiphertext, 'hex'))
    },
  }
}
