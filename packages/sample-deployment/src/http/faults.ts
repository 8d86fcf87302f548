import type { HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { MiddlewareHandler } from 'hono'
import type { DeploymentClock } from '../clock.ts'

/** A way in which the next matching requests go wrong. */
interface Fault {
  method?: string
  /** The path as sent, `/v1` included, or a pattern for it. Without it every path matches. */
  path?: string | RegExp
  /** How many requests it meets: one, unless given. */
  times?: number
  delayMs?: number
  /** The requests wait for this. */
  until?: Promise<void>
  /** Given in place of the real answer; nothing else happens. A text is sent as it is. */
  answer?: { status: number; body?: unknown; headers?: Record<string, string> }
  /** Makes another answer of the real one, where that is JSON. */
  change?(answer: unknown): unknown
  /** Breaks the connection: before the request is carried out, or after, while it is answered. */
  cut?: 'request' | 'answer'
  /** With `cut`: how many bytes of the request or of the answer's body pass before. */
  afterBytes?: number
}

export interface Faults {
  /** Returns a function that takes the fault back. */
  add(fault: Fault): () => void
  /** Holds the next matching requests back until the returned function is called. */
  hold(fault: Fault): () => void
  clear(): void
  /** The fault that meets this request, used up by one. */
  take(method: string, path: string): Fault | undefined
}

export function createFaults(): Faults {
  let waiting: { fault: Fault; left: number }[] = []
  const matches = ({ method, path }: Fault, sentMethod: string, sentPath: string) =>
    (!method || method === sentMethod) &&
    (!path || (typeof path === 'string' ? path === sentPath : path.test(sentPath)))
  function add(fault: Fault) {
    const entry = { fault, left: fault.times ?? 1 }
    waiting.push(entry)
    return () => {
      waiting = waiting.filter((other) => other !== entry)
    }
  }
  return {
    add,
    hold(fault) {
      let release = () => {}
      const until = new Promise<void>((resolve) => (release = resolve))
      add({ ...fault, until })
      return release
    },
    clear() {
      waiting = []
    },
    take(method, path) {
      const entry = waiting.find(({ fault }) => matches(fault, method, path))
      if (!entry) return undefined
      entry.left -= 1
      if (entry.left <= 0) waiting = waiting.filter((other) => other !== entry)
      return entry.fault
    },
  }
}

function cutRequest({ incoming }: HttpBindings, afterBytes: number): Promise<Response> {
  return new Promise((resolve) => {
    let received = 0
    const cut = () => {
      incoming.socket.resetAndDestroy()
      resolve(RESPONSE_ALREADY_SENT)
    }
    if (afterBytes === 0) return cut()
    incoming.on('data', (chunk: Buffer) => {
      received += chunk.length
      if (received >= afterBytes) cut()
    })
    incoming.on('end', cut)
  })
}

async function cutAnswer({ outgoing }: HttpBindings, answer: Response, afterBytes: number) {
  const body = Buffer.from(await answer.arrayBuffer())
  if (afterBytes > 0) {
    outgoing.writeHead(answer.status, {
      ...Object.fromEntries(answer.headers),
      'content-length': body.length,
    })
    await new Promise<void>((written) =>
      outgoing.write(body.subarray(0, afterBytes), () => written()),
    )
  }
  outgoing.socket?.resetAndDestroy()
  return RESPONSE_ALREADY_SENT
}

export const faultGate =
  (faults: Faults, clock: DeploymentClock): MiddlewareHandler<{ Bindings: HttpBindings }> =>
  async (context, next) => {
    const fault = faults.take(context.req.method, new URL(context.req.url).pathname)
    if (!fault) return next()
    const { delayMs, until, answer, change, cut, afterBytes = 0 } = fault
    await until
    if (delayMs) await new Promise<void>((due) => clock.after(delayMs, due))
    if (cut === 'request') return cutRequest(context.env, afterBytes)
    if (answer) {
      const { status, body = '', headers } = answer
      const text = typeof body === 'string' ? body : JSON.stringify(body)
      return new Response(text || null, {
        status,
        headers: { 'content-type': 'application/json', ...headers },
      })
    }
    await next()
    if (change && context.res.headers.get('content-type')?.includes('json')) {
      const { status } = context.res
      context.res = Response.json(change(await context.res.json()), { status })
    }
    if (cut === 'answer') context.res = await cutAnswer(context.env, context.res, afterBytes)
  }
