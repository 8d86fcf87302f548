import { isoTime, type DeploymentClock } from '../clock.ts'
import type { TokenState } from '../sessions.ts'

export interface LoggedRequest {
  at: string
  method: string
  /** As sent, encoding included, without the query. */
  path: string
  query: [name: string, value: string][]
  headers: Record<string, string>
  /** JSON as a value, a form as the list of its parts, anything else as its length. */
  body: unknown
  /** E-mail address of the person whose access token came along. */
  owner: string | null
  token: TokenState | null
  /** null while the answer is still to come, and for ever when the connection broke. */
  status: number | null
  /** Why the deployment refused, in its own words. */
  refusal: string | null
}

interface LoggedFrame {
  at: string
  path: string
  socket: string
  from: 'client' | 'deployment'
  frame: unknown
  owner: string | null
}

/** Everything that came and went, for tests that look at what a client really sends. */
export interface Traffic {
  readonly requests: LoggedRequest[]
  readonly frames: LoggedFrame[]
  /** The requests to one path, the newest last. */
  to(method: string, path: string): LoggedRequest[]
  request(
    entry: Omit<LoggedRequest, 'at' | 'status' | 'refusal' | 'owner' | 'token'>,
  ): LoggedRequest
  frame(entry: Omit<LoggedFrame, 'at'>): LoggedFrame
  clear(): void
}

const KEPT = 5000

function keep<T>(list: T[], entry: T): T {
  list.push(entry)
  if (list.length > KEPT) list.shift()
  return entry
}

export function createTraffic(clock: DeploymentClock): Traffic {
  const requests: LoggedRequest[] = []
  const frames: LoggedFrame[] = []
  const at = () => isoTime(clock.now())
  return {
    requests,
    frames,
    to: (method, path) =>
      requests.filter((request) => request.method === method && request.path === path),
    request: (entry) =>
      keep(requests, {
        ...entry,
        at: at(),
        owner: null,
        token: null,
        status: null,
        refusal: null,
      }),
    frame: (entry) => keep(frames, { ...entry, at: at() }),
    clear() {
      requests.length = 0
      frames.length = 0
    },
  }
}
