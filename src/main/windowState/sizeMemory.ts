import type { HostWindow, WindowSize } from '@loomwell/desktop-host'
import { isRecord } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'
import { readJsonFile, writeJsonFile } from '../files/jsonFile'

/** One remembered window size in a file of its own. Sizes below the smallest are never kept. */
export interface SizeMemory {
  read(): WindowSize | null
  /** Returns whether the window had a size worth keeping. */
  save(window: HostWindow): boolean
  /** Saves once the user has stopped resizing, and when the window closes, while `isOn`. */
  follow(window: HostWindow, isOn?: () => boolean): void
}

export interface SizeMemoryOptions {
  path: string
  smallest: WindowSize
  clock: Clock
  /** How long a window must keep its size before it is saved. */
  settleMs: number
  /** Logged when the file cannot be written. */
  failure: string
}

export function createSizeMemory(options: SizeMemoryOptions): SizeMemory {
  const { path, smallest, clock } = options
  const isLargeEnough = ({ width, height }: WindowSize) =>
    width >= smallest.width && height >= smallest.height

  /** The size that the user gave the window, as far as it has one now. */
  function ownSize(window: HostWindow): WindowSize | null {
    if (window.isDestroyed || window.isMinimised || window.isFullScreen) return null
    const size = window.size()
    return isLargeEnough(size) ? size : null
  }

  function write({ width, height }: WindowSize) {
    try {
      writeJsonFile(path, { width, height })
    } catch (error) {
      console.warn(options.failure, error)
    }
  }

  function save(window: HostWindow) {
    const size = ownSize(window)
    if (size) write(size)
    return size !== null
  }

  return {
    read() {
      const stored = readJsonFile(path)
      if (!isRecord(stored)) return null
      const { width, height } = stored
      if (!Number.isFinite(width) || !Number.isFinite(height)) return null
      const size = { width: Number(width), height: Number(height) }
      if (!isLargeEnough(size)) return null
      return { width: Math.round(size.width), height: Math.round(size.height) }
    },
    save,
    follow(window, isOn = () => true) {
      let latest = ownSize(window)
      let cancelSave = () => {}
      window.onResized(() => {
        latest = ownSize(window) ?? latest
        cancelSave()
        if (isOn()) cancelSave = clock.after(options.settleMs, () => void save(window))
      })
      window.onClosed(() => {
        cancelSave()
        if (latest && isOn()) write(latest)
      })
    },
  }
}
