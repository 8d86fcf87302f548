/*
 * Builds the app with the layers that requests pass before a route, and gives refusals and
 * failures their JSON form. The routes themselves are added by the caller. Handlers find the body
 * already read in the context.
 */
import { Hono, type MiddlewareHandler } from 'hono'
import type { World } from '../world.ts'
import { createBody, describeBody } from './body.ts'
import { ApiError } from './errors.ts'
import { faultGate, type Faults } from './faults.ts'
import { recordRequests } from './recordRequests.ts'
import type { Env } from './routes.ts'
import type { Traffic } from './traffic.ts'
import { admitNeighbours, refuseStrangeNames } from './visitors.ts'

/**
 * A request's stream can be read only once, so the bytes are kept for the log and the handler
 * alike. The log gets them before the handler runs.
 */
const readWholeBody: MiddlewareHandler<Env> = async (context, next) => {
  const bytes = Buffer.from(await context.req.raw.arrayBuffer())
  const contentType = context.req.header('content-type') ?? ''
  const body = createBody(bytes, contentType)
  context.set('body', body)
  const log = context.get('log')
  if (log) log.body = await describeBody(body, contentType)
  await next()
}

export function createApp(world: World, traffic: Traffic, faults: Faults): Hono<Env> {
  const ownerOf = (token: string) => {
    const { state, userId } = world.sessions.inspect(token)
    return { state, owner: world.data.people.find(({ id }) => id === userId) ?? null }
  }
  const app = new Hono<Env>()
  app.use(refuseStrangeNames, admitNeighbours(world.settings))
  // Order matters: recording starts before the fault gate, and the body is read only after it.
  app.use('/v1/*', recordRequests(traffic, ownerOf), faultGate(faults, world.clock), readWholeBody)
  app.use('/public/*', recordRequests(traffic), readWholeBody)
  app.use('/_test/*', readWholeBody)
  app.notFound((context) => {
    const message = `No such endpoint: ${context.req.method} ${context.req.path}`
    const log = context.get('log')
    if (log) log.refusal = message
    return context.json({ detail: message }, 404)
  })
  app.onError((error, context) => {
    // Whoever uses a switch is told what was wrong with it.
    const isSwitch = context.req.path.startsWith('/_test/')
    // A plain Error("x") under /_test/ answers 400 with "x". Elsewhere it answers 500 with a
    // general text, and the stack goes to the log and console. An ApiError keeps its own status in
    // both places.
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
