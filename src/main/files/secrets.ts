import type { HostKeychain } from '@loomwell/desktop-host'

/** Texts that only this user on this machine can read, as hexadecimal for JSON files. */
export interface Secrets {
  encryptSecret(plaintext: string): Promise<string>
  decryptSecret(hexCiphertext: string): Promise<string>
}

export const createSecrets = (keychain: HostKeychain): Secrets => ({
  async encryptSecret(plaintext) {
    if (!(await keychain.isAvailable())) {
      throw new Error('OS keychain encryption is not available on this platform')
    }
    return Buffer.from(await keychain.encrypt(plaintext)).toString('hex')
  },
  decryptSecret: (hexCiphertext) => keychain.decrypt(Buffer.from(hexCiphertext, 'hex')),
})
