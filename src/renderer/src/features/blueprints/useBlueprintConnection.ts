import {
  BLUEPRINTS_CHANGED,
  readBlueprintStatus,
} from '@renderer/services/loomwell/blueprints/blueprintStatus'
import { useIsOffered } from '@renderer/services/reading/useIsOffered'
import type { Connection } from '@renderer/services/session/connection'

async function isConnected({ transport, clock }: Connection, signal: AbortSignal) {
  return (await readBlueprintStatus(transport, clock, signal)).isConnected
}

/** Whether the deployment has a library of blueprints. Settings may change it, in this window or another. */
export const useBlueprintConnection = (connection: Connection | null): boolean =>
  useIsOffered(connection, isConnected, { changedBy: BLUEPRINTS_CHANGED }) === true
