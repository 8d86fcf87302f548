import type { Instances } from '../instances'
import type { ClaimOwner } from './startedClaims'

/** Somebody who is signed in to a deployment. */
export interface ActivePerson extends ClaimOwner {
  /** The newest one; null once they are gone. */
  accessToken(): string | null
}

/** Who is signed in to the active deployment now. */
export function findActivePerson({
  roster,
  sessions,
}: Pick<Instances, 'roster' | 'sessions'>): ActivePerson | null {
  const instance = roster.active()
  const user = instance && sessions.getSessionUser(instance.id)
  if (!user) return null
  const { id: instanceId, baseUrl } = instance
  const isStillThere = () =>
    roster.find(instanceId)?.baseUrl === baseUrl &&
    sessions.getSessionUser(instanceId)?.id === user.id
  return {
    instanceId,
    userId: user.id,
    accessToken: () => (isStillThere() ? sessions.getSessionAccessToken(instanceId) : null),
  }
}
