import type { PublicInstance, PublicRoster } from '@shared/bridge'
import type { CurrentUser } from '@renderer/session/authRecords'
import { identityToCurrentUser } from '@renderer/session/parseCurrentUser'
import type { KeptTokens } from '@renderer/session/signInRecord'
import type { AuthScreenStep } from './authSessionTypes'

/** Why the window shows something else than the roster says. */
export type Detour =
  /** The form for an address is open; whatever arrives meanwhile must not push it aside. */
  | { kind: 'form' }
  /** A typed address is being tried. */
  | { kind: 'connecting' }
  /** Somebody has just signed in: their screen stays until the session comes, so that the workspace opens once. */
  | { kind: 'signingIn'; instanceId: string }
  /** No session came in time. One that comes later still opens the workspace. */
  | { kind: 'unreachable'; instanceId: string }
  /** The person would not wait any longer, and stays there until they choose. */
  | { kind: 'recovery'; instanceId: string }

/** Another deployment that is being connected to from the screen of a failed one. */
export interface AddedDeployment {
  /** Where to go back to. */
  originId: string
  /** Null until the new deployment has answered. */
  provisionalId: string | null
}

export interface Binding {
  roster: PublicRoster
  detour: Detour | null
  adding: AddedDeployment | null
  /** The token of somebody who signed out; the roster names it until the main process has caught up. */
  endedToken: string | null
  /** A sign-in that the main process could not keep, and that lasts as long as the window. */
  ownSignIn: (KeptTokens & { instanceId: string; user: CurrentUser }) | null
}

export const initialBinding: Binding = {
  roster: { instances: [], activeId: null, activeAccessToken: null, activeIdentity: null },
  detour: null,
  adding: null,
  endedToken: null,
  ownSignIn: null,
}

export interface SignedIn {
  instanceId: string | null
  accessToken: string
  user: CurrentUser
}

/** What a window shows for a binding. */
export interface RosterScreen {
  step: AuthScreenStep
  /** The deployment whose screen it is. */
  instance: PublicInstance | null
  signedIn: SignedIn | null
  /** The deployment whose session has to come before the time is up. */
  awaited: string | null
}

export const activeInstance = ({ instances, activeId }: PublicRoster): PublicInstance | null =>
  instances.find(({ id }) => id === activeId) ?? null

/** Takes a change in, and ends what it has made pointless. */
export function rebind(before: Binding, change: Partial<Binding>): Binding {
  const binding = { ...before, ...change }
  const { roster, adding, endedToken, ownSignIn } = binding
  const session = sessionOf(binding)
  const isAdded =
    adding?.provisionalId && (adding.provisionalId !== roster.activeId || session !== null)
  const isOwnNeeded =
    roster.instances.some(({ id }) => id === ownSignIn?.instanceId) &&
    mainSessionOf(binding)?.instanceId !== ownSignIn?.instanceId
  return {
    ...binding,
    detour: isOver(binding.detour, roster.activeId, session !== null) ? null : binding.detour,
    adding: isAdded ? null : adding,
    endedToken: endedToken === roster.activeAccessToken ? endedToken : null,
    ownSignIn: isOwnNeeded ? ownSignIn : null,
  }
}

function isOver(detour: Detour | null, activeId: string | null, hasSession: boolean): boolean {
  if (!detour || !('instanceId' in detour)) return false
  return detour.instanceId !== activeId || (hasSession && detour.kind !== 'recovery')
}

/** What the roster and the person's own choice come to. */
export function screenOf(binding: Binding): RosterScreen {
  const { roster, detour, endedToken } = binding
  const instance = activeInstance(roster)
  const screen = { instance, signedIn: null, awaited: null }
  if (detour?.kind === 'connecting') return { ...screen, step: 'checking_session', instance: null }
  if (!instance || detour?.kind === 'form') return { ...screen, step: 'connect', instance: null }
  if (detour?.kind === 'recovery') return { ...screen, step: 'connection_failed' }
  const signedIn = sessionOf(binding)
  if (signedIn) return { ...screen, step: 'signin', signedIn }
  if (detour?.kind === 'unreachable') return { ...screen, step: 'connection_failed' }
  const hasSignedOut = endedToken !== null
  if (!instance.signedIn || hasSignedOut) return { ...screen, step: 'signin' }
  const step = detour?.kind === 'signingIn' ? 'signin' : 'checking_session'
  return { ...screen, step, awaited: instance.id }
}

function mainSessionOf({ roster, endedToken }: Binding): SignedIn | null {
  const { activeId, activeAccessToken: accessToken, activeIdentity } = roster
  if (!activeId || !accessToken || !activeIdentity || accessToken === endedToken) return null
  return { instanceId: activeId, accessToken, user: identityToCurrentUser(activeIdentity) }
}

function sessionOf(binding: Binding): SignedIn | null {
  const { roster, ownSignIn } = binding
  const own = ownSignIn?.instanceId === roster.activeId ? ownSignIn : null
  return (
    mainSessionOf(binding) ??
    (own && { instanceId: own.instanceId, accessToken: own.access_token, user: own.user })
  )
}
