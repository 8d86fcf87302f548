import type { LoomwellBridge, UploadProgressEvent, Unsubscribe } from '@shared/bridge'

/** What the program tells a window about files. */
export type FileBridge = Pick<LoomwellBridge, 'on' | 'getPathForFile'>

/** Where a picked or dropped file lies; null on the web, and for what is on no disk, like pasted images. */
export async function getDesktopFilePath(
  bridge: FileBridge | undefined,
  file: File,
): Promise<string | null> {
  try {
    const path = await bridge?.getPathForFile(file)
    return path?.trim() ? path : null
  } catch {
    return null // No file on disk is behind it.
  }
}

/** Tells how far this window's uploads are; each names its upload. A web page hears nothing. */
export const onUploadProgress = (
  bridge: FileBridge | undefined,
  listener: (event: UploadProgressEvent) => void,
): Unsubscribe => bridge?.on('upload:progress', listener) ?? (() => undefined)
