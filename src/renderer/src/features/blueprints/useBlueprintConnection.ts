import {
  BLUEPRINTS_CHANGED,
  readBlueprintStatus,
} from '@renderer/services/loomwell/blueprints/blueprintsClient'
import { orFalseIfRefused } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import { useEventCount } from '@renderer/services/reading/useEventCount'
import { useResource } from '@renderer/services/reading/useResource'

async function isConnected({ transport, clock }: Connection, signal: AbortSignal) {
  return (await readBlueprintStatus(transport, clock, signal)).isConnected
}

/** Whether the deployment has a library of blueprints. Settings may change it, in this window or another. */
export function useBlueprintConnection(connection: Connection | null) {
  const { data } = useResource(
    connection && ((signal) => orFalseIfRefused(isConnected(connection, signal))),
    { connection, revision: useEventCount('focus', 'online', BLUEPRINTS_CHANGED) },
  )
  return data === true
}
