import { useEffect, useState } from 'react'
import type { PagePlatform } from '@renderer/services/session/platform'
import { createAutoUpdate, type AutoUpdate } from '../updates/autoUpdate'

/** New versions of the program, of which the main process tells only its main window. */
export function useAutoUpdate({ bridge }: PagePlatform, isMainWindow: boolean): AutoUpdate {
  const [autoUpdate] = useState(() => createAutoUpdate(bridge?.updater))
  useEffect(
    () => (isMainWindow ? autoUpdate.startAutoUpdateCheck() : undefined),
    [autoUpdate, isMainWindow],
  )
  return autoUpdate
}
