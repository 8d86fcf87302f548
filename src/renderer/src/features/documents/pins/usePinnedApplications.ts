import { useCallback } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { toast } from '@renderer/kit/toasts/toastStore'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { createPinnedApplications } from './createPinnedApplications'
import type { PinnedApplication } from './pinnedApplication'

/** The same for everybody in this window who pins, renames or shows them. */
export const pinnedApplicationsOf = onePerConnection(createPinnedApplications)

const signedOut = createStore<readonly PinnedApplication[]>()(() => [])

/** The documents that a person keeps on the rail. One that is taken off leaves it at once. */
export function usePinnedApplications(connection: Connection | null) {
  const pins = connection && pinnedApplicationsOf(connection)
  const applications = useStore(pins?.store ?? signedOut)
  const unpinApplication = useCallback(
    async (id: string) => {
      try {
        await pins?.unpinApplication(id)
      } catch (failure) {
        toast.error(formatLoomwellError(failure))
      }
    },
    [pins],
  )
  return { applications, unpinApplication }
}
