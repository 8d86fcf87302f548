import type { Session } from '@shared/session'

/** Names a person on a deployment, for whatever a window keeps for each of them. */
export const personScopeKey = (deploymentId: string, userId?: string): string =>
  `${deploymentId}::${userId ?? ''}`

/** The same for whoever is signed in. */
export const sessionScopeKey = ({ instanceId, apiBase, userId }: Session): string =>
  personScopeKey(instanceId ?? apiBase, userId)

/** Whose preferences of the Files page these are. */
export const filesPreferenceScopeKey = (
  instanceId: string | null,
  baseUrl: string | null,
  userId: string | undefined,
): string => personScopeKey(instanceId ?? baseUrl ?? 'browser-instance', userId)
