import type { Instances } from '../../instances'

/** Who connected a folder, and to which deployment. */
export interface FolderOwner {
  readonly instanceId: string
  /** The deployment's API base. */
  readonly baseUrl: string
  readonly userId: string
}

export interface FolderOwners {
  /** Whoever is signed in to the active deployment. */
  current(): FolderOwner | null
  /** Whether that is still this one. */
  isCurrent(owner: FolderOwner): boolean
  /** The newest token of this user on this deployment, also when another one is active. */
  tokenOf(owner: FolderOwner): string | null
  /** Whether the person still has this deployment at all. */
  isListed(instanceId: string): boolean
}

export function createFolderOwners({
  roster,
  sessions,
}: Pick<Instances, 'roster' | 'sessions'>): FolderOwners {
  function tokenOf({ baseUrl, instanceId, userId }: FolderOwner) {
    if (roster.find(instanceId)?.baseUrl !== baseUrl) return null
    if (sessions.getSessionUser(instanceId)?.id !== userId) return null
    return sessions.getSessionAccessToken(instanceId)
  }
  return {
    tokenOf,
    isListed: (instanceId) => roster.find(instanceId) !== undefined,
    isCurrent: (owner) => roster.activeId === owner.instanceId && tokenOf(owner) !== null,
    current() {
      const active = roster.active()
      const userId = sessions.getSessionUser(roster.activeId)?.id
      if (!active || !userId) return null
      const owner = { instanceId: active.id, baseUrl: active.baseUrl, userId }
      return tokenOf(owner) ? owner : null
    },
  }
}
