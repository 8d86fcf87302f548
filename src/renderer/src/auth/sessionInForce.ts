/*
 * Keeps at most one running session and decides at each sign-in whether it goes on or gives way.
 * `show` compares the sign-in with the running session, has `beginSession` start another if they
 * differ, swaps the two in `replace`, passes the token on through `renew` and then writes the
 * store. The token is read through a closure, so streams that already run can get the renewed one
 * without a restart.
 */
import type { Session } from '@shared/session'
import { orSameAsBefore } from '@renderer/lib/sameContent'
import type { AuthContext } from './authContext'
import type { SignedIn } from './rosterBinding'
import { followChats, followWorkspace } from './sessionStreams'

export interface SignInInForce extends SignedIn {
  apiBase: string
  /** The page keeps it, and so listens to the workspace itself. */
  isOwn: boolean
}

/** Who is signed in to the deployment that the window shows, with the streams that run for them. */
export interface SessionInForce {
  /** The same person on the same deployment goes on with the new token; anything else is a new session. */
  show(signIn: SignInInForce | null): void
}

export function createSessionInForce(context: AuthContext): SessionInForce {
  const { store, host, log } = context
  let running: RunningSession | null = null

  // The host hears of the next session before the old one's signal aborts, and `running` changes
  // last. With null this is a sign-out.
  function replace(next: RunningSession | null) {
    host.current.onSessionChange(next?.session ?? null)
    running?.end()
    running = next
    log('session:changed', { userId: next?.session.userId ?? null })
  }

  return {
    show(signIn) {
      const goesOn = running && signIn && isSame(running.session, signIn)
      const next = goesOn ? running : signIn && beginSession(context, signIn)
      // Signing out when nothing runs compares null with null, so nobody is told of a change.
      const isNew = next !== running
      if (isNew) replace(next)
      if (signIn) next?.renew(signIn)
      // On a mere token renewal `isNew` is false and spreads nothing, so the latest knowledge
      // event, the connection status and the login modal stay as they are.
      store.setState(({ currentUser }) => ({
        session: next?.session ?? null,
        accessToken: signIn?.accessToken ?? null,
        currentUser: orSameAsBefore(signIn?.user ?? null, currentUser),
        ...(isNew && { knowledgeEvent: null, appConnectionStatus: null, showLoginModal: false }),
      }))
    },
  }
}

const isSame = (session: Session, { instanceId, apiBase, user }: SignInInForce) =>
  session.instanceId === instanceId && session.apiBase === apiBase && session.userId === user.id

interface RunningSession {
  readonly session: Session
  renew(signIn: SignInInForce): void
  end(): void
}

function beginSession(context: AuthContext, signIn: SignInInForce): RunningSession {
  const { instanceId, apiBase, user } = signIn
  const life = new AbortController()
  let token = signIn.accessToken
  let stopFollowingWorkspace: (() => void) | null = null
  const session: Session = {
    instanceId,
    apiBase,
    userId: user.id,
    accessToken: () => token,
    signal: life.signal,
  }
  followChats(context, session)
  return {
    session,
    renew({ accessToken, isOwn }) {
      token = accessToken
      if (isOwn) {
        // Repeated renewals keep the one subscription; a second call here would listen twice.
        stopFollowingWorkspace ??= followWorkspace(context, session)
      } else {
        stopFollowingWorkspace?.()
        stopFollowingWorkspace = null
      }
    },
    end: () => life.abort(),
  }
}
