import { createSerialQueue } from '@shared/async/queue'
import type { EventFrame, PublicRoster } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'
import type { Secrets } from '../files/secrets'
import { createRefreshTokens } from './refreshTokens'
import { openRoster, type Roster } from './roster'
import { createRosterActions, type RosterActions } from './rosterActions'
import { createSessions, type Sessions } from './sessions'
import { createTokenIssuers, type TokenIssuers } from './tokenIssuers'

export { ROSTER_FILE, type InstanceInfo, type Roster } from './roster'

/** The deployments that this user is connected to, and everything that keeps them signed in. */
export interface Instances {
  readonly roster: Roster
  readonly sessions: Sessions
  readonly rosterActions: RosterActions
  readonly issuers: TokenIssuers
}

export interface InstancesDeps {
  rosterPath: string
  secrets: Secrets
  clock: Clock
  /** Ends every local folder connection of an instance; never fails. */
  revokeLocalFolders(instanceId: string): Promise<void>
  /** Whoever was signed in to the instance has logged out. */
  forgetPerson(instanceId: string): void
  pushRoster(roster: PublicRoster): void
  pushFrame(frame: EventFrame): void
}

export function createInstances({ rosterPath, secrets, ...deps }: InstancesDeps): Instances {
  const roster = openRoster(rosterPath, deps.clock)
  const issuers = createTokenIssuers()
  const changes = createSerialQueue()
  const refreshTokens = createRefreshTokens({ roster, secrets, clock: deps.clock })
  const sessions = createSessions({ ...deps, roster, refreshTokens, issuers, changes })
  const { revokeLocalFolders, forgetPerson } = deps
  const rosterActions = createRosterActions({
    roster,
    sessions,
    refreshTokens,
    issuers,
    changes,
    revokeLocalFolders,
    forgetPerson,
  })
  return { roster, sessions, rosterActions, issuers }
}
