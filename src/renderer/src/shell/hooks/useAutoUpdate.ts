import { useEffect, useState } from 'react'
import type { PagePlatform } from '@renderer/session/platform'
import { createAutoUpdate, type AutoUpdate } from '../updates/autoUpdate'

/** New versions of the program. A window with a single chat leaves them to the others. */
export function useAutoUpdate({ bridge }: PagePlatform, isChatWindow: boolean): AutoUpdate {
  const [autoUpdate] = useState(() => createAutoUpdate(bridge?.updater))
  useEffect(
    () => (isChatWindow ? undefined : autoUpdate.startAutoUpdateCheck()),
    [autoUpdate, isChatWindow],
  )
  return autoUpdate
}
