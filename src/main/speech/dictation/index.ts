import { join } from 'node:path'
import type { DesktopHost } from '@loomwell/desktop-host'
import type { InputPermissions } from '@shared/bridge'
import { createDictation, type Dictation, type DictationDeps } from './createDictation'
import { createBorrowedKeys, createGlobalKeys, openKeyWorker } from './keys'
import { captureNativeTextTarget, isTrustedOnMac } from './macText'
import { createPill } from './pill'

export type { Dictation }

export interface DictationOptions extends Omit<DictationDeps, 'keys' | 'pill'> {
  /** The folder of the files that ship with the program. */
  resources: string
}

/** Dictation with the real keyboard and the real pill. */
export function createDesktopDictation({ resources, ...deps }: DictationOptions): Dictation {
  const { host, clock } = deps
  const own = createGlobalKeys({
    clock,
    openWorker: (listener) => openKeyWorker(join(resources, 'keyWorker.js'), listener),
    captureTarget: captureNativeTextTarget,
  })
  const lent = host.lentKeys
  const keys = lent ? createBorrowedKeys({ lent, host, clock, own }) : own
  return createDictation({ ...deps, keys, pill: createPill(deps) })
}

export async function checkInputPermissions(
  { platform, lentKeys }: Pick<DesktopHost, 'platform' | 'lentKeys'>,
  dictation: Pick<Dictation, 'lentKeys'>,
): Promise<InputPermissions> {
  const isAllowed = platform !== 'darwin' || isTrustedOnMac()
  return {
    accessibility: isAllowed,
    inputMonitoring: isAllowed,
    isWayland: lentKeys !== null && !(await lentKeys.isSupported()),
    lentKeys: await dictation.lentKeys(),
  }
}
