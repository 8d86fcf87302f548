import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import type { StreamContext } from '@renderer/services/loomwell/streamContext'
import {
  createLoomwellTransport,
  type LoomwellTransport,
} from '@renderer/services/loomwell/transport'
import { runWebCommand } from '@renderer/services/loomwell/webCommands'
import { socketsOf } from '@renderer/services/sockets/socket'
import type { Session } from '@shared/session'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { WebSocket } from 'ws'

export interface SignedIn {
  deployment: SampleDeployment
  clock: TestClock
  /** A person's streams, on the deployment's real sockets. */
  context: StreamContext
  /** The same person's requests, as a web page makes them. */
  transport: LoomwellTransport
  userId: string
  /** Lets the token run out, as it does while the machine sleeps. */
  expireToken(): void
  /** Lets the token run out and gives the session another, as time does. */
  renewToken(): void
  /** Whether the session gets another token when it asks for one. */
  renewal: { works: boolean }
  /** Lets time pass on both sides until something is so. */
  until(isSo: () => boolean): Promise<void>
  /** What happens when the window leaves the session. */
  leave(): void
  end(): Promise<void>
}

/** A deployment whose time stands still, and a person signed in to it. */
export async function signIn(): Promise<SignedIn> {
  const clock = createTestClock()
  const deployment = await createSampleDeployment({ clock })
  const [person] = deployment.data.people
  if (!person) throw new Error('Nobody works here.')
  let token = deployment.sessions.signIn(person.id).access_token
  const renewal = { works: true }
  const life = new AbortController()
  const session: Session = {
    instanceId: null,
    apiBase: `${deployment.origin}/v1`,
    userId: person.id,
    accessToken: () => token,
    async replaceToken() {
      if (!renewal.works) throw new Error('The sign-in could not be renewed.')
      token = deployment.sessions.signIn(person.id).access_token
    },
    signal: life.signal,
  }
  return {
    deployment,
    clock,
    context: { session, clock, openSocket: socketsOf(WebSocket) },
    transport: createLoomwellTransport(session, { clock, webCommands: runWebCommand }),
    userId: person.id,
    expireToken: () => deployment.sessions.expireAccessTokens(person.id),
    renewToken() {
      deployment.sessions.expireAccessTokens(person.id)
      token = deployment.sessions.signIn(person.id).access_token
    },
    renewal,
    async until(isSo) {
      for (let passed = 0; !isSo(); passed += 100) {
        if (passed > 600_000) throw new Error('Ten minutes went by, and it is still not so.')
        await clock.advance(100)
        await new Promise(setImmediate)
      }
    },
    leave: () => life.abort(),
    async end() {
      life.abort()
      await deployment.close()
    },
  }
}
