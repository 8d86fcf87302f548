import { Hono, type MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import type { Settings } from '../settings.ts'
import type { World } from '../world.ts'
import { describeBody } from './body.ts'
import { ApiError } from './errors.ts'
import { faultGate, type Faults } from './faults.ts'
import type { Env } from './routes.ts'
import type { Traffic } from './traffic.ts'

const switchableCors = (settings: Settings): MiddlewareHandler<Env> => {
  const admit = cors({ origin: '*', exposeHeaders: ['X-Loomwell-Access-Source'] })
  return (context, next) => (settings.cors ? admit(context, next) : next())
}

/** Notes the request and whose token it carries before anything can go wrong with it. */
export const record =
  (traffic: Traffic, world?: World): MiddlewareHandler<Env> =>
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
    context.set('caller', null)
    const token = /^Bearer (.+)$/.exec(headers['authorization'] ?? '')?.[1]
    if (token && world) {
      const { state, userId } = world.sessions.inspect(token)
      const owner = world.data.people.find(({ id }) => id === userId)
      log.token = state
      log.owner = owner?.email ?? null
      if (state === 'valid' && owner?.is_active) context.set('caller', owner)
    }
    await next()
    log.status = context.res.status
  }

const readWholeBody: MiddlewareHandler<Env> = async (context, next) => {
  const body = Buffer.from(await context.req.raw.arrayBuffer())
  context.set('body', body)
  context.get('log').body = await describeBody(body, context.req.header('content-type') ?? '')
  await next()
}

export function createApp(world: World, traffic: Traffic, faults: Faults): Hono<Env> {
  const app = new Hono<Env>()
  app.use(switchableCors(world.settings))
  app.use('/v1/*', record(traffic, world), faultGate(faults, world.clock), readWholeBody)
  app.use('/_test/*', async (context, next) => {
    context.set('body', Buffer.from(await context.req.raw.arrayBuffer()))
    await next()
  })
  app.notFound((context) => {
    const message = `No such endpoint: ${context.req.method} ${context.req.path}`
    const log = context.get('log')
    if (log) log.refusal = message
    return context.json({ detail: message }, 404)
  })
  app.onError((error, context) => {
    // Whoever uses a switch is told what was wrong with it.
    const isSwitch = context.req.path.startsWith('/_test/')
    const refusal = isSwitch ? new ApiError(400, error.message) : null
    const known = error instanceof ApiError ? error : refusal
    const log = context.get('log')
    if (log) log.refusal = known ? error.message : String(error.stack)
    if (!known) console.error(error)
    return Response.json(known?.body() ?? { detail: 'Internal Server Error' }, {
      status: known?.status ?? 500,
    })
  })
  return app
}
