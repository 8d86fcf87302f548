import type { Session } from '@shared/session'
import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import type { AuthContext } from '../authContext'
import type { SignedIn } from './rosterBinding'
import { followChats, followWorkspace } from './sessionStreams'

interface CurrentSignIn extends SignedIn {
  apiBase: string
}

/** Who is signed in to the deployment that the window shows, with the streams that run for them. */
export interface CurrentSession {
  /** The same person on the same deployment goes on with the new token; anything else is a new session. */
  show(signIn: CurrentSignIn | null): void
}

export function createCurrentSession(
  context: AuthContext,
  renewSignIn: () => Promise<void>,
): CurrentSession {
  const { store, host, log } = context
  let running: RunningSession | null = null

  function replace(next: RunningSession | null) {
    host.current.onSessionChange(next?.session ?? null)
    running?.end()
    running = next
    log('session:changed', { userId: next?.session.userId ?? null })
  }

  return {
    show(signIn) {
      const goesOn = running && signIn && isSame(running.session, signIn)
      const next = goesOn ? running : signIn && beginSession(context, signIn, renewSignIn)
      const isNew = next !== running
      if (isNew) replace(next)
      if (signIn) next?.renew(signIn.accessToken)
      store.setState(({ currentUser }) => ({
        session: next?.session ?? null,
        accessToken: signIn?.accessToken ?? null,
        currentUser: orSameAsBefore(signIn?.user ?? null, currentUser),
        ...(isNew && { appConnectionStatus: null, showLoginModal: false }),
        // The next sign-in offers the person’s own address, not the one that was typed last.
        ...(isNew && signIn && { loginEmail: signIn.user.email }),
      }))
    },
  }
}

const isSame = (session: Session, { instanceId, apiBase, user }: CurrentSignIn) =>
  session.instanceId === instanceId && session.apiBase === apiBase && session.userId === user.id

/**
 * Made once: a reason of its own remembers who called, and with them the session that came next. Whatever holds
 * one session that was left would hold all that followed, for weeks.
 */
const LEFT = new DOMException('The window has left this session.', 'AbortError')

interface RunningSession {
  readonly session: Session
  renew(accessToken: string): void
  end(): void
}

function beginSession(
  context: AuthContext,
  signIn: CurrentSignIn,
  renewSignIn: () => Promise<void>,
): RunningSession {
  const { instanceId, apiBase, user } = signIn
  const life = new AbortController()
  let token = signIn.accessToken
  const session: Session = {
    instanceId,
    apiBase,
    userId: user.id,
    accessToken: () => token,
    async replaceToken(refused) {
      if (refused === token) await renewSignIn()
    },
    signal: life.signal,
  }
  followChats(context, session)
  if (!context.platform.bridge) void followWorkspace(context.platform, session)
  return {
    session,
    renew(accessToken) {
      token = accessToken
    },
    end: () => life.abort(LEFT),
  }
}
