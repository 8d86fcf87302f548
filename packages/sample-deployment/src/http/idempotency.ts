import { createHash } from 'node:crypto'
import { conflict } from './errors.ts'

/** Remembers what was done for a key, so that a repeated request does nothing twice. */
export interface IdempotentRequests {
  /** The same key with the same request gives the first answer; with another request it is a conflict. */
  once<Result>(
    scope: string,
    key: string | null | undefined,
    request: unknown,
    act: () => Result | Promise<Result>,
  ): Promise<Result>
}

/** A digest of a JSON value, a file or several. */
async function fingerprint(request: unknown): Promise<string> {
  const hash = createHash('sha256')
  for (const part of [request].flat()) {
    if (part instanceof File) hash.update(part.name).update(await bytesOf(part))
    else hash.update(JSON.stringify(part) ?? '')
  }
  return hash.digest('hex')
}
const bytesOf = async (file: File) => new Uint8Array(await file.arrayBuffer())

export function createIdempotentRequests(): IdempotentRequests {
  const answered = new Map<string, { print: string; answer: Promise<unknown> }>()
  return {
    async once<Result>(
      scope: string,
      key: string | null | undefined,
      request: unknown,
      act: () => Result | Promise<Result>,
    ) {
      if (!key) return act()
      const print = await fingerprint(request)
      const entry = answered.get(`${scope} ${key}`)
      if (entry && entry.print !== print) {
        throw conflict('This key was used for another request', { code: 'idempotency_conflict' })
      }
      const answer = (entry?.answer as Promise<Result> | undefined) ?? Promise.resolve().then(act)
      answered.set(`${scope} ${key}`, { print, answer })
      // A failed request did nothing, so its key may be tried again.
      answer.catch(() => answered.delete(`${scope} ${key}`))
      return answer
    },
  }
}
