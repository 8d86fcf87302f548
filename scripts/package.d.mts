import type { ReleaseKeys } from './releaseKeys.mjs'

export function makePackage(
  folder: string,
  channel: 'stable' | 'unstable',
  keys: ReleaseKeys,
  compression?: 'xz' | 'none',
): Promise<string>
export function writeFeed(
  file: string,
  channel: string,
  version: string,
  privateKeys: string[],
): string
