import { join } from 'node:path'
import type { InputPermissions } from '@shared/bridge'
import { createDictation, type Dictation, type DictationDeps } from './createDictation'
import { createGlobalKeys, openKeyWorker } from './keys'
import { captureNativeTextTarget, isTrustedOnMac } from './macText'
import { createPill } from './pill'

export type { Dictation }

export interface DictationOptions extends Omit<DictationDeps, 'keys' | 'pill'> {
  /** The folder of the files that ship with the program. */
  resources: string
}

/** Dictation with the real keyboard and the real pill. */
export function createDesktopDictation({ resources, ...deps }: DictationOptions): Dictation {
  const keys = createGlobalKeys({
    clock: deps.clock,
    openWorker: (listener) => openKeyWorker(join(resources, 'keyWorker.js'), listener),
    captureTarget: captureNativeTextTarget,
  })
  return createDictation({ ...deps, keys, pill: createPill(deps) })
}

export function checkInputPermissions(platform: string): InputPermissions {
  const isAllowed = platform !== 'darwin' || isTrustedOnMac()
  const isWayland = platform === 'linux' && Boolean(process.env.WAYLAND_DISPLAY)
  return { accessibility: isAllowed, inputMonitoring: isAllowed, isWayland }
}
