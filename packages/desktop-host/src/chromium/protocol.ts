import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import type { Readable, Writable } from 'node:stream'
import type { Unsubscribe } from '../host'
import { createListeners, type Listeners } from '../listeners'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
export type ProtocolEvent<Event extends keyof Events> = Events[Event][0]

/** What ended a conversation: its page closed, or the browser is gone with everything. */
type EndCause = 'page' | 'browser'

/** One conversation with the browser: with all of it, or with one page or frame. */
export interface ProtocolSession {
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>
  on<Event extends keyof Events>(
    event: Event,
    listener: (params: ProtocolEvent<Event>) => void,
  ): Unsubscribe
  /** Also tells at once of an end that has been. */
  onEnded(listener: (cause: EndCause) => void): Unsubscribe
}

export interface ProtocolConnection {
  readonly browser: ProtocolSession
  session(id: string): ProtocolSession
}

/** The browser refused a command, or ended before it answered. */
class ProtocolError extends Error {
  override name = 'ProtocolError'
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface Waiting {
  method: string
  sessionId: string | undefined
  resolve(result: never): void
  reject(error: Error): void
}

interface SessionState {
  session: ProtocolSession
  listeners: Map<string, Listeners<[never]>>
  ended: Listeners<[cause: EndCause]>
  endCause: EndCause | null
}

/** Speaks the browser's debugging protocol over a pair of pipes: JSON texts, each ended by a zero byte. */
export function connectProtocol(output: Writable, input: Readable): ProtocolConnection {
  const waiting = new Map<number, Waiting>()
  const sessions = new Map<string | undefined, SessionState>()
  let lastId = 0
  let isEnded = false

  function open(sessionId?: string): SessionState {
    const known = sessions.get(sessionId)
    if (known) return known
    const listeners: SessionState['listeners'] = new Map()
    const ended = createListeners<[cause: EndCause]>()
    const session: ProtocolSession = {
      send: (method, ...[params]) =>
        new Promise((resolve, reject) => {
          if (isEnded) return reject(new ProtocolError(`${method}: the browser has ended`))
          const id = ++lastId
          waiting.set(id, { method, sessionId, resolve, reject })
          output.write(`${JSON.stringify({ id, method, params: params ?? {}, sessionId })}\0`)
        }),
      on(event, listener) {
        const known = listeners.get(event) ?? createListeners<[never]>()
        listeners.set(event, known)
        return known.add(listener)
      },
      onEnded(listener) {
        if (state.endCause) listener(state.endCause)
        return ended.add(listener)
      },
    }
    const state: SessionState = { session, listeners, ended, endCause: null }
    sessions.set(sessionId, state)
    return state
  }

  function end(sessionId: string | undefined, cause: EndCause) {
    const state = sessions.get(sessionId)
    sessions.delete(sessionId)
    for (const [id, command] of waiting) {
      if (command.sessionId !== sessionId) continue
      waiting.delete(id)
      command.reject(new ProtocolError(`${command.method}: the ${cause} has ended`))
    }
    if (!state) return
    state.endCause = cause
    state.ended.emit(cause)
  }

  function receive({ id, sessionId, method, params, result, error }: Message) {
    if (id !== undefined) {
      const command = waiting.get(id)
      waiting.delete(id)
      if (error) command?.reject(new ProtocolError(`${command.method}: ${error.message}`))
      else command?.resolve(result as never)
    } else if (method) {
      sessions
        .get(sessionId)
        ?.listeners.get(method)
        ?.emit(params as never)
      if (method === 'Target.detachedFromTarget') {
        end((params as { sessionId: string }).sessionId, 'page')
      }
    }
  }

  readZeroTerminated(input, (text) => receive(JSON.parse(text) as Message))
  const endAll = () => {
    if (isEnded) return
    isEnded = true
    for (const sessionId of Array.from(sessions.keys())) end(sessionId, 'browser')
  }
  input.on('close', endAll)
  input.on('error', endAll)
  output.on('error', endAll)

  return { browser: open().session, session: (id) => open(id).session }
}

/** Texts of many megabytes arrive in small slices, so only what is new is searched for the end. */
function readZeroTerminated(input: Readable, onText: (text: string) => void) {
  let slices: Buffer[] = []
  input.on('data', (chunk: Buffer) => {
    let rest = chunk
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      slices.push(rest.subarray(0, end))
      rest = rest.subarray(end + 1)
      const text = Buffer.concat(slices).toString()
      slices = []
      onText(text)
    }
    if (rest.length > 0) slices.push(rest)
  })
}

/** The browser takes in as much at once. For a larger piece it begins anew with each part that comes, ten times the work. */
const PIECE_SIZE = 65_536

/** What the browser keeps under a handle, piece by piece. */
export async function* readStream(session: ProtocolSession, handle: string) {
  try {
    for (;;) {
      const { data, base64Encoded, eof } = await session.send('IO.read', {
        handle,
        size: PIECE_SIZE,
      })
      yield Buffer.from(data, base64Encoded ? 'base64' : 'utf8')
      if (eof) return
    }
  } finally {
    await session.send('IO.close', { handle })
  }
}
