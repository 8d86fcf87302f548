import type { LoomwellBridge } from '@shared/bridge'
import { firstPaint } from '@renderer/kit/lib/firstScreen'
import {
  authWindowMinSize,
  authWindowTargetSize,
  mainWindowDefaultSize,
  mainWindowMinSize,
} from '@shared/mainWindowSizes'

type SizeBridge = Pick<LoomwellBridge, 'invoke' | 'window'>

/**
 * Makes the main window small for signing in, and gives it back the person's own size for the workspace.
 * Other windows, and web pages, stay as they are.
 */
export async function syncWindowSizeMode(
  isAuthMode: boolean,
  shouldSaveCurrentMainState: boolean,
  isCancelled: () => boolean,
  bridge: SizeBridge | undefined,
): Promise<void> {
  if (!bridge) return
  const steps = isAuthMode ? shrink(bridge, shouldSaveCurrentMainState) : giveBack(bridge)
  try {
    await firstPaint()
    if (await bridge.window.isDocumentWindow()) return
    // Each step is a look at whether a newer decision has taken over.
    while (!isCancelled() && !(await steps.next()).done);
  } catch (failure) {
    console.warn('Unable to update Loomwell window size mode.', failure)
  }
}

async function* shrink({ invoke, window }: SizeBridge, savesSize: boolean) {
  if (savesSize) yield await invoke('loomwell_save_main_window_state')
  yield await invoke('loomwell_set_main_window_state_persistence', { enabled: false })
  yield await window.setMinSize(authWindowMinSize)
  const { width, height } = await window.getInnerSize()
  yield
  const isLarger = width > authWindowTargetSize.width || height > authWindowTargetSize.height
  if (isLarger) await window.setSize(authWindowTargetSize)
}

async function* giveBack({ invoke, window }: SizeBridge) {
  yield await invoke('loomwell_set_main_window_state_persistence', { enabled: true })
  yield await window.setMinSize(mainWindowMinSize)
  const isRestored = await invoke('loomwell_restore_main_window_state')
  yield
  if (isRestored !== true) await window.setSize(mainWindowDefaultSize)
}
