import type { SampleDeployment } from '@loomwell/sample-deployment'
import { apiBaseUrl } from '@shared/loomwellProtocol'
import type { Session } from '@shared/session'
import { systemClock } from '@shared/time/clock'
import { WebSocket } from 'ws'
import { createWorkspaceEvents } from '../../loomwell/workspaceEvents'
import { createLoomwellTransport } from '../../loomwell/transport'
import { runWebCommand } from '../../loomwell/webCommands'
import { socketsOf } from '../../sockets/socket'
import type { ConnectionPlatform } from '../connection'
import { createConnection } from '../createConnection'

type Person = SampleDeployment['data']['people'][number]

export interface SignedInPerson {
  person: Person
  session: Session
  /** What happens when the window leaves the session. */
  end(): void
}

/** Signs one of its people in to a sample deployment, the first one unless another is named. */
export function signInTo(deployment: SampleDeployment, index = 0): SignedInPerson {
  const person = deployment.data.people[index]
  if (!person) throw new Error('Nobody has that number.')
  const { access_token } = deployment.sessions.signIn(person.id)
  const life = new AbortController()
  const session: Session = {
    instanceId: deployment.origin,
    apiBase: apiBaseUrl(deployment.origin),
    userId: person.id,
    accessToken: () => access_token,
    signal: life.signal,
  }
  return { person, session, end: () => life.abort() }
}

/** Everything by which a web page reaches the session's deployment. */
export const testConnection = (session: Session, platform: Partial<ConnectionPlatform> = {}) =>
  createConnection(session, {
    clock: systemClock,
    webCommands: runWebCommand,
    openSocket: socketsOf(WebSocket),
    events: createWorkspaceEvents(),
    ...platform,
  })

/** Its requests alone. */
export const connectAsPage = (session: Session) =>
  createLoomwellTransport(session, { clock: systemClock, webCommands: runWebCommand })
