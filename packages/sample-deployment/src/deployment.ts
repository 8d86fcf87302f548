import { createAdaptorServer } from '@hono/node-server'
import { once } from 'node:events'
import { Server } from 'node:http'
import { apiRoutes } from './api/index.ts'
import { LOGO_PATH } from './api/deployment.ts'
import { systemClock, type DeploymentClock } from './clock.ts'
import { createData } from './data/index.ts'
import { createApp } from './http/app.ts'
import { createFaults, type Faults } from './http/faults.ts'
import { servePages } from './http/pages.ts'
import { createRoutes } from './http/routes.ts'
import { createTraffic, type Traffic } from './http/traffic.ts'
import { createOutbox } from './mail.ts'
import { createSessions, forgetfulStore, type GrantStore } from './sessions.ts'
import { defaultSettings, type Settings } from './settings.ts'
import { createEventHub } from './sockets/eventHub.ts'
import { eventSocket } from './sockets/events.ts'
import { createSocketServer, type SocketServer } from './sockets/socketServer.ts'
import { switchRoutes } from './switches.ts'
import type { World } from './world.ts'

export interface SampleDeploymentOptions extends Partial<Settings> {
  /** A free port is taken unless one is given. */
  port?: number
  clock?: DeploymentClock
  /** Folder of the built user interface, served at the root. */
  pages?: string
  /** Where sign-ins outlive a restart; without it they end with the process. */
  signIns?: GrantStore
}

/** A running deployment with everything a test wants to look at or to break. */
export interface SampleDeployment extends World {
  /** Scheme, host and port: what a person types to connect. */
  readonly origin: string
  readonly traffic: Traffic
  readonly faults: Faults
  readonly sockets: SocketServer
  /** Stops listening and cuts every connection; nothing is lost. */
  goDown(): Promise<void>
  comeBack(): Promise<void>
  close(): Promise<void>
}

async function listen(server: Server, port: number): Promise<number> {
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  if (!address || typeof address === 'string') throw new Error('Expected to listen on a port')
  return address.port
}

export async function createSampleDeployment(
  options: SampleDeploymentOptions = {},
): Promise<SampleDeployment> {
  const {
    port = 0,
    clock = systemClock,
    pages = null,
    signIns = forgetfulStore,
    ...chosen
  } = options
  const settings: Settings = { ...defaultSettings, ...chosen }
  const world: World = {
    clock,
    settings,
    data: createData(clock.now()),
    sessions: createSessions(clock, () => settings.tokenLifetimeSeconds, signIns),
    events: createEventHub(),
    mail: createOutbox(clock),
  }
  const traffic = createTraffic(clock)
  const faults = createFaults()
  const sockets = createSocketServer(
    new Map([['/v1/events', eventSocket(world, new Map())]]),
    traffic,
  )

  const app = createApp(world, traffic, faults)
  const server = createAdaptorServer({ fetch: app.fetch })
  if (!(server instanceof Server)) throw new Error('Expected a plain HTTP server')
  sockets.attach(server)
  const takenPort = await listen(server, port)

  const deployment: SampleDeployment = {
    ...world,
    origin: `http://127.0.0.1:${takenPort}`,
    traffic,
    faults,
    sockets,
    async goDown() {
      const closed = once(server, 'close')
      server.close()
      sockets.drop(1006)
      server.closeAllConnections()
      await closed
    },
    async comeBack() {
      await listen(server, takenPort)
    },
    async close() {
      if (server.listening) await deployment.goDown()
    },
  }
  apiRoutes(createRoutes(app.basePath('/v1')), world)
  switchRoutes(createRoutes(app.basePath('/_test')), deployment)
  app.get(LOGO_PATH, (context) =>
    settings.logo
      ? context.body(settings.logo, 200, { 'content-type': 'image/svg+xml' })
      : context.notFound(),
  )
  servePages(app, pages)
  return deployment
}
