import { once } from 'node:events'
import { WebSocket } from 'ws'
import type { SampleDeployment } from '../deployment.ts'

export interface Answer<Body> {
  status: number
  body: Body
}

type Send = <Body = unknown>(
  method: string,
  path: string,
  body?: unknown,
  headers?: Record<string, string>,
) => Promise<Answer<Body>>

/** Sends requests as a person signed in, or as nobody. */
export function caller(deployment: SampleDeployment, name?: string): Send {
  const person = deployment.data.people.find(({ email }) => email.startsWith(`${name}@`))
  const token = person && deployment.sessions.signIn(person.id).access_token
  return async (method, path, body, headers = {}) => {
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
