import { useEffect } from 'react'
import type { ChatWindowBootstrap, DocumentWindowBootstrap, LoomwellBridge } from '@shared/bridge'
import type { AuthSessionController } from '@renderer/features/signIn'

type SingleWindowBootstrap = ChatWindowBootstrap | DocumentWindowBootstrap
type SignedIn = Pick<
  AuthSessionController,
  'session' | 'authReady' | 'authScreenStep' | 'activeInstanceId'
>

/**
 * Whether a window with a single chat or document shows it to the one it was opened for:
 * - "waiting" while the session is being checked
 * - "over" once somebody else or nobody is signed in, or another deployment is on screen
 */
export function singleWindowPhase(
  bootstrap: SingleWindowBootstrap,
  { session, authReady, authScreenStep, activeInstanceId }: SignedIn,
): 'waiting' | 'ready' | 'over' {
  if (!authReady) return 'waiting'
  if (activeInstanceId !== bootstrap.instanceId) return 'over'
  if (!session) return authScreenStep === 'signin' ? 'over' : 'waiting'
  const isForUser = bootstrap.role !== 'chat' || bootstrap.userId === session.userId
  return isForUser ? 'ready' : 'over'
}

/** Closes such a window when it is over. Returns whether it may show what it holds. */
export function useSingleWindow(
  bootstrap: SingleWindowBootstrap | null,
  auth: SignedIn,
  bridge?: LoomwellBridge,
): boolean {
  const phase = bootstrap && singleWindowPhase(bootstrap, auth)
  useEffect(() => {
    if (phase === 'over') void bridge?.documentWindow.closeSelf()
  }, [phase, bridge])
  return phase === 'ready'
}
