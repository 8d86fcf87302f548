import { isRecord } from '@shared/json/records'
import { useEventCount } from '@renderer/services/useEventCount'
import { orFalseIfRefused } from '@renderer/services/loomwell/readUntilAnswered'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/useResource'

async function readBlueprintConnection(transport: LoomwellTransport, signal: AbortSignal) {
  const status = await transport.fetchLoomwellJson('/blueprints/status', { signal })
  return (
    isRecord(status) &&
    status.installed === true &&
    status.enabled === true &&
    status.configured === true
  )
}

/** Whether the deployment has a library of blueprints. Settings may change it, in this window or another. */
export function useBlueprintConnection(connection: Connection | null, isSettingsRoute: boolean) {
  const changes = useEventCount('focus', 'online', 'loomwell:blueprints-capability-changed')
  const { data } = useResource(
    connection &&
      ((signal) => orFalseIfRefused(readBlueprintConnection(connection.transport, signal))),
    { connection, revision: `${changes} ${isSettingsRoute}` },
  )
  return data === true
}
