import type { MiddlewareHandler } from 'hono'
import { cors } from 'hono/cors'
import type { Settings } from '../settings.ts'
import { forbidden } from './errors.ts'
import type { Env } from './routes.ts'

const isOnThisMachine = (address: string) =>
  URL.canParse(address) &&
  /^(?:(?:.+\.)?localhost|127(?:\.\d+){3}|\[::1\])$/.test(new URL(address).hostname)

/** Everybody knows the passwords here. A website could lead its own name to this machine, and sign in. */
export const refuseStrangeNames: MiddlewareHandler<Env> = (context, next) => {
  if (isOnThisMachine(context.req.url)) return next()
  throw forbidden('The sample deployment answers as localhost only')
}

/** Lets pages of other origins call the API, as long as they come from this machine. */
export function admitNeighbours(settings: Settings): MiddlewareHandler<Env> {
  const admit = cors({
    origin: (origin) => (isOnThisMachine(origin) ? origin : null),
    exposeHeaders: ['X-Loomwell-Access-Source'],
  })
  return (context, next) => (settings.cors ? admit(context, next) : next())
}
