import { isRecord } from '@shared/json/records'
import { useEventCount } from '@renderer/services/useEventCount'
import { orFalse, useReading } from '@renderer/services/useReading'
import type { Connection } from '@renderer/services/session/connection'

const readBlueprintConnection = orFalse(async (transport, signal) => {
  const status = await transport.fetchLoomwellJson('/blueprints/status', { signal })
  return (
    isRecord(status) &&
    status.installed === true &&
    status.enabled === true &&
    status.configured === true
  )
})

/** Whether the deployment has a library of blueprints. Settings may change it, in this window or another. */
export function useBlueprintConnection(connection: Connection | null, isSettingsRoute: boolean) {
  const changes = useEventCount('focus', 'online', 'loomwell:blueprints-capability-changed')
  const revision = `${changes} ${isSettingsRoute}`
  return useReading(connection, readBlueprintConnection, revision) === true
}
