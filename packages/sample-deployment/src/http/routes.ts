import type { HttpBindings } from '@hono/node-server'
import type { Context, Hono } from 'hono'
import { z } from 'zod'
import type { Capability } from '../data/access/roles.ts'
import type { Person } from '../data/people.ts'
import type { RequestBody } from './body.ts'
import { ApiError, forbidden, InvalidRequest, notFound } from './errors.ts'
import type { LoggedRequest } from './traffic.ts'

export interface Env {
  Bindings: HttpBindings
  Variables: { log: LoggedRequest; body: RequestBody; caller: Person | null }
}

/** What a request may hold. Whatever is not named here is refused. */
interface Contract<Query extends z.ZodType, Body extends z.ZodType> {
  query?: Query
  body?: Body
  /** The body is a multipart form, not JSON. */
  form?: boolean
  /** The body is a file, not JSON. */
  bytes?: boolean
}

export interface Call<Query = unknown, Body = unknown> {
  /** A placeholder of the path, decoded. */
  param(name: string): string
  header(name: string): string | undefined
  query: Query
  body: Body
}

export interface PersonalCall<Query = unknown, Body = unknown> extends Call<Query, Body> {
  user: Person
}

/** A handler answers a value that becomes JSON, nothing (204), or a whole response. */
type Define<Caller extends object> = <
  Query extends z.ZodType = z.ZodUndefined,
  Body extends z.ZodType = z.ZodUndefined,
>(
  path: string,
  contract: Contract<Query, Body>,
  handle: (call: Call<z.output<Query>, z.output<Body>> & Caller) => unknown,
) => void

type Method = 'get' | 'post' | 'put' | 'patch' | 'delete'
type Door<Caller extends object> = Record<Method, Define<Caller>>

/** Whether somebody may do what one of these capabilities allows. */
type Allows = (user: Person, capabilities: readonly Capability[]) => boolean

/** Three ways into the API: for anyone, with an access token, and for people with a capability. */
export interface Routes {
  open: Door<{ caller: Person | null }>
  signedIn: Door<{ user: Person }>
  /** One of the capabilities is enough. */
  holding(...capabilities: Capability[]): Door<{ user: Person }>
  /** The same ways into something that older deployments lack: as long as it is missing, nothing is there. */
  onlyWhile(isOffered: () => boolean): Routes
}

/** Of several shapes that a value could have had, the one that it came closest to says what is wrong. */
const complaintsOf = (issues: readonly z.core.$ZodIssue[]): readonly z.core.$ZodIssue[] =>
  issues.flatMap((issue) => {
    if (issue.code !== 'invalid_union' || issue.errors.length === 0) return [issue]
    const [closest = []] = issue.errors.toSorted((one, other) => one.length - other.length)
    return complaintsOf(closest).map((each) => ({ ...each, path: [...issue.path, ...each.path] }))
  })

function check<Schema extends z.ZodType>(
  place: 'body' | 'query',
  schema: Schema,
  value: unknown,
): z.output<Schema> {
  const result = schema.safeParse(value)
  if (!result.success) throw new InvalidRequest(place, complaintsOf(result.error.issues))
  return result.data
}

function readQuery(url: string): Record<string, string> {
  const query: Record<string, string> = {}
  for (const [name, value] of new URL(url).searchParams) {
    if (name in query) {
      throw new InvalidRequest('query', [{ path: [name], message: 'Given more than once' }])
    }
    query[name] = value
  }
  return query
}

async function readBody(
  context: Context<Env>,
  { bytes, form }: { bytes?: boolean; form?: boolean },
): Promise<unknown> {
  const body = context.get('body')
  if (bytes) return body.bytes
  if (body.bytes.length === 0) return undefined
  return form ? body.form() : body.json()
}

function requireCaller(context: Context<Env>): Person {
  const caller = context.get('caller')
  if (caller) return caller
  throw new ApiError(401, 'Sign in to continue', { code: 'unauthorized' })
}

function answer(result: unknown): Response {
  if (result instanceof Response) return result
  return result === undefined ? new Response(null, { status: 204 }) : Response.json(result)
}

export function createRoutes(app: Hono<Env>, allows: Allows, isOffered = () => true): Routes {
  function door<Caller extends object>(admit: (context: Context<Env>) => Caller): Door<Caller> {
    const define =
      (method: Method): Define<Caller> =>
      (path, contract, handle) => {
        const query = contract.query ?? z.strictObject({})
        const body = contract.body ?? z.undefined('This request takes no body')
        app[method](path, async (context) => {
          if (!isOffered()) throw notFound()
          const caller = admit(context)
          const call = {
            ...caller,
            param: (name: string) => context.req.param(name) ?? '',
            header: (name: string) => context.req.header(name),
            query: check('query', query, readQuery(context.req.url)),
            body: check('body', body, await readBody(context, contract)),
          }
          // A contract without a schema has the type undefined, and nothing is what its defaults let through.
          return answer(await handle(call as Parameters<typeof handle>[0]))
        })
      }
    return {
      get: define('get'),
      post: define('post'),
      put: define('put'),
      patch: define('patch'),
      delete: define('delete'),
    }
  }
  return {
    open: door((context) => ({ caller: context.get('caller') })),
    signedIn: door((context) => ({ user: requireCaller(context) })),
    holding: (...capabilities) =>
      door((context) => {
        const user = requireCaller(context)
        if (!allows(user, capabilities)) throw forbidden('You do not have the right to do this')
        return { user }
      }),
    onlyWhile: (isOfferedNow) => createRoutes(app, allows, isOfferedNow),
  }
}
