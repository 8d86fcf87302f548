/*
 * Logs each request before the later handlers run, and tells them who is calling. The log entry is
 * the same object that the traffic list keeps, so token, owner and status filled in later show up
 * there too.
 */
import type { MiddlewareHandler } from 'hono'
import type { Person } from '../data/people.ts'
import type { Env } from './routes.ts'
import type { LoggedRequest, Traffic } from './traffic.ts'

type OwnerOf = (token: string) => { state: LoggedRequest['token']; owner: Person | null }

/** Notes the request and whose token it carries before anything can go wrong with it. */
export const recordRequests =
  (traffic: Traffic, ownerOf?: OwnerOf): MiddlewareHandler<Env> =>
  async (context, next) => {
    const { method, raw } = context.req
    const url = new URL(raw.url)
    const headers = Object.fromEntries(raw.headers)
    const log = traffic.request({
      method,
      path: url.pathname,
      query: [...url.searchParams],
      headers,
      body: null,
    })
    context.set('log', log)
    // Stays null without a valid token of an active person; routes that need a user then answer
    // 401.
    context.set('caller', null)
    const token = /^Bearer (.+)$/.exec(headers['authorization'] ?? '')?.[1]
    if (token && ownerOf) {
      const { state, owner } = ownerOf(token)
      log.token = state
      log.owner = owner?.email ?? null
      // An owner may be logged and still not become the caller, for example when no longer active.
      if (state === 'valid' && owner?.is_active) context.set('caller', owner)
    }
    await next()
    log.status = context.res.status
  }
