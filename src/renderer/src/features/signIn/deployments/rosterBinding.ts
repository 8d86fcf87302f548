import type { PublicInstance, PublicRoster } from '@shared/bridge'
import type { CurrentUser } from '@renderer/services/session/authRecords'
import { identityToCurrentUser } from '@renderer/services/session/parseCurrentUser'
import type { AuthScreenStep } from '../authSessionTypes'

/** Why the window shows something else than the roster says. */
type Detour =
  /** The form for an address is open; whatever arrives meanwhile must not push it aside. */
  | { kind: 'form' }
  /** A typed address is being tried. */
  | { kind: 'connecting' }
  /** Somebody has just signed in: their screen stays until the session comes, so that the workspace opens once. */
  | { kind: 'signingIn'; instanceId: string; isHandedOver: boolean }
  /** No session came in time. One that comes later still opens the workspace. */
  | { kind: 'unreachable'; instanceId: string }
  /** The person would not wait any longer, and stays there until they choose. */
  | { kind: 'recovery'; instanceId: string }

/** Another deployment that is being connected to from the screen of a failed one. */
interface AddedDeployment {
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
}

export const initialBinding: Binding = {
  roster: { instances: [], activeId: null, activeAccessToken: null, activeIdentity: null },
  detour: null,
  adding: null,
  endedToken: null,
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
  const { roster, adding, endedToken } = binding
  const hasSession = sessionOf(binding) !== null
  const isAdded = adding?.provisionalId && (adding.provisionalId !== roster.activeId || hasSession)
  return {
    ...binding,
    detour: isOver(binding, hasSession) ? null : binding.detour,
    adding: isAdded ? null : adding,
    endedToken: endedToken === roster.activeAccessToken ? endedToken : null,
  }
}

function isOver({ detour, roster }: Binding, hasSession: boolean): boolean {
  if (!detour || !('instanceId' in detour)) return false
  if (detour.instanceId !== roster.activeId) return true
  if (detour.kind === 'recovery') return false
  // Until the main process has the new sign-in, it speaks of the one before.
  const isRefused =
    detour.kind === 'signingIn' && detour.isHandedOver && !activeInstance(roster)?.signedIn
  return hasSession || isRefused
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

function sessionOf({ roster, endedToken }: Binding): SignedIn | null {
  const { activeId, activeAccessToken: accessToken, activeIdentity } = roster
  if (!activeId || !accessToken || !activeIdentity || accessToken === endedToken) return null
  return { instanceId: activeId, accessToken, user: identityToCurrentUser(activeIdentity) }
}
