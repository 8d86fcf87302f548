/**
 * Declares the functions that make a release key pair, read it back and sign a feed.
 */
export interface KeyFiles {
  publicFile: string
  privateFile: string
}
/** All of them as PEM. */
export interface ReleaseKeys {
  publicKey: string
  privateKeys: string[]
}
export function readKeys(files?: KeyFiles): ReleaseKeys
export function makeKey(files?: KeyFiles): void
export function signFeed(feed: string, privateKeys: string[]): string
