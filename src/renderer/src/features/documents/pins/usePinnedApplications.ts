import { isRecord, textOf } from '@shared/json/records'
import { useCallback, useState } from 'react'
import { toast } from '@renderer/kit/toasts/toastStore'
import { localValues } from '@renderer/kit/lib/storedValues'
import { formatLoomwellError, type LoomwellTransport } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useReading } from '@renderer/services/useReading'
import type { PinnedApplication } from './pinnedApplication'
import { uploadLegacyApplications } from './uploadLegacyApplications'

function parsePinnedApplication(value: unknown): PinnedApplication | null {
  const { id, path, title, icon, position, document_id } = isRecord(value) ? value : {}
  if (typeof id !== 'string' || typeof path !== 'string') return null
  return {
    id,
    path,
    title: textOf(title) || path,
    icon: textOf(icon) || 'layout-dashboard',
    position: typeof position === 'number' ? position : 0,
    documentId: textOf(document_id) ?? null,
  }
}

const NONE: readonly PinnedApplication[] = []

/** The rail shows nothing when the deployment cannot say what is pinned. */
async function readPinnedApplications(
  transport: LoomwellTransport,
  signal: AbortSignal,
): Promise<readonly PinnedApplication[]> {
  await uploadLegacyApplications(transport, localValues, signal)
  const applications = await transport
    .runCommand('loomwell_pinned_apps_list', {}, signal)
    .catch(() => null)
  if (!Array.isArray(applications)) return NONE
  return applications
    .flatMap((each) => parsePinnedApplication(each) ?? [])
    .sort((one, other) => one.position - other.position)
}

/** The documents that a person keeps on the rail. One that is taken off leaves it at once. */
export function usePinnedApplications(connection: Connection | null) {
  const [revision, setRevision] = useState(0)
  const [leaving, setLeaving] = useState<readonly string[]>([])
  const pinned = useReading(connection, readPinnedApplications, revision) ?? NONE

  const unpinApplication = useCallback(
    async (id: string) => {
      setLeaving((ids) => [...ids, id])
      try {
        await connection?.transport.runCommand('loomwell_pinned_apps_delete', { id })
        setRevision((current) => current + 1)
      } catch (failure) {
        setLeaving((ids) => ids.filter((each) => each !== id))
        toast.error(formatLoomwellError(failure))
      }
    },
    [connection],
  )
  return {
    applications: leaving.length ? pinned.filter(({ id }) => !leaving.includes(id)) : pinned,
    unpinApplication,
  }
}
