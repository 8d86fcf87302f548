import { createMacTextBackend, type MacTextBackend, type NativeTextTarget } from './macTextBackend'
import { loadMacFunctions } from './macFunctions'

export { insertNativeText, type NativeTextRequest } from './insertNativeText'
export type { NativeTextTarget } from './macTextBackend'

let backend: MacTextBackend | null = null

/** Each thread has its own, made when it is first needed. */
export function macTextBackend(): MacTextBackend {
  if (process.platform !== 'darwin') {
    throw new Error('Native text insertion is not supported on this platform.')
  }
  return (backend ??= createMacTextBackend(loadMacFunctions()))
}

/** The program that text would go to now. */
export const captureNativeTextTarget = (): NativeTextTarget => macTextBackend().foreground()

/** Whether the person lets this program see and press keys. Never asks them. */
export const isTrustedOnMac = (): boolean => loadMacFunctions().AXIsProcessTrusted()
