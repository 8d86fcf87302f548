/*
 * Lets a test talk to a running deployment as a client does, over HTTP with the function that
 * caller returns and over a WebSocket with openSocket. Both begin at the deployment's origin, but
 * requests get /v1 put in front of their path, while a socket path has to bring it along. A name
 * is signed in once, when the caller is made, so its requests share one token.
 */
import { once } from 'node:events'
import { WebSocket } from 'ws'
import type { Person } from '../data/people.ts'
import type { SampleDeployment } from '../world.ts'

interface Answer<Body> {
  status: number
  body: Body
}

type Send = <Body = unknown>(
  method: string,
  path: string,
  body?: unknown,
  headers?: Record<string, string>,
) => Promise<Answer<Body>>

/** One of the team, by the name in front of their address. */
export function colleague({ data }: SampleDeployment, name: string): Person {
  const found = data.people.find(({ email }) => email.startsWith(`${name}@`))
  if (!found) throw new Error(`Nobody is called ${name}`)
  return found
}

/** Sends requests as a person signed in, or as nobody. */
export function caller(deployment: SampleDeployment, name?: string): Send {
  const token = name && deployment.sessions.signIn(colleague(deployment, name).id).access_token
  return async (method, path, body, headers = {}) => {
    // A form goes without a content type, because fetch has to write that header itself, with the
    // boundary between the parts.
    const isForm = body instanceof FormData
    const response = await fetch(`${deployment.origin}/v1${path}`, {
      method,
      body: isForm || body === undefined ? body : JSON.stringify(body),
      headers: {
        ...(isForm ? {} : { 'content-type': 'application/json' }),
        ...(token ? { authorization: `Bearer ${token}` } : {}),
        ...headers,
      },
    })
    const text = await response.text()
    // JSON.parse throws on empty text, so an answer without a body becomes null.
    return { status: response.status, body: text ? JSON.parse(text) : null }
  }
}

export interface TestSocket {
  frames: Record<string, unknown>[]
  send(frame: unknown): void
  /** Waits until as many frames have come. */
  received(count: number): Promise<Record<string, unknown>[]>
  closed: Promise<number>
}

export async function openSocket(
  deployment: SampleDeployment,
  path = '/v1/events',
): Promise<TestSocket> {
  const socket = new WebSocket(deployment.origin.replace('http', 'ws') + path)
  const frames: Record<string, unknown>[] = []
  // Listens before the socket is open, so that a frame sent at once is kept too.
  socket.on('message', (data: Buffer) => frames.push(JSON.parse(data.toString('utf8'))))
  const closed = new Promise<number>((resolve) => socket.on('close', resolve))
  await once(socket, 'open')
  return {
    frames,
    closed,
    send: (frame) => socket.send(JSON.stringify(frame)),
    async received(count) {
      while (frames.length < count) await once(socket, 'message')
      return frames
    },
  }
}
