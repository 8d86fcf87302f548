/*
 * Wires a whole deployment together: one world of shared state, a main HTTP server with the socket
 * server attached to it, and a second server for object storage on its own port. The clock,
 * traffic and faults come first because the world is built from them. Storage listens and the team
 * is seeded before the main server takes its port. The returned object shares its data with the
 * routes, and its methods take the main server down, bring it back or close everything.
 */
import { createAdaptorServer } from '@hono/node-server'
import { setTimeout as sleep } from 'node:timers/promises'
import { LOGO_PATH } from './api/deployment.ts'
import { apiRoutes } from './api/index.ts'
import { publicWebhookRoutes } from './api/workflowWebhooks.ts'
import { systemClock, type DeploymentClock } from './clock.ts'
import { createEmptyData } from './data/index.ts'
import { createApp } from './http/app.ts'
import { createFaults, type Faults } from './http/faults.ts'
import { createIdempotentRequests } from './http/idempotency.ts'
import { listen, stop } from './http/listen.ts'
import { servePages } from './http/pages.ts'
import { createRoutes } from './http/routes.ts'
import { createTraffic, type Traffic } from './http/traffic.ts'
import { createOutbox } from './outside/mail.ts'
import { createProviders } from './outside/providers.ts'
import { createTelegramBot } from './outside/telegramBot.ts'
import { createPastClock } from './pastClock.ts'
import { seedTeam, type TeamOptions } from './seed/team.ts'
import { createSessions, forgetfulStore, type GrantStore } from './sessions.ts'
import { defaultSettings, type Settings } from './settings.ts'
import { createEventHub } from './sockets/eventHub.ts'
import { createSocketServer } from './sockets/socketServer.ts'
import { socketHandlers } from './sockets/table.ts'
import { createObjectStorage } from './outside/storage.ts'
import { createChatTurns } from './streams/chatStream/createChatTurns.ts'
import { switchRoutes } from './switches.ts'
import type { SampleDeployment, World } from './world.ts'

export interface SampleDeploymentOptions extends Partial<Settings>, TeamOptions {
  /** A free port is taken unless one is given. */
  port?: number
  clock?: DeploymentClock
  /** Folder of the built user interface, served at the root. */
  pages?: string
  /** Where sign-ins outlive a restart; without it they end with the process. */
  signIns?: GrantStore
}

function createWorld(
  clock: DeploymentClock,
  options: SampleDeploymentOptions,
  traffic: Traffic,
  faults: Faults,
): World {
  // Picks out the options that are not settings, so that the rest can be laid over the defaults.
  // An option added outside Settings has to be named here too, or it ends up among the settings.
  const {
    signIns = forgetfulStore,
    clock: _clock,
    port: _port,
    pages: _pages,
    extraFolders: _folders,
    workspace: _workspace,
    archive: _archive,
    ...chosen
  } = options
  const settings: Settings = { ...defaultSettings, ...chosen }
  const events = createEventHub()
  const data = createEmptyData(clock, events, settings)
  // The token lifetime goes in as a function, so each call reads the settings object as it is then
  // and not as it was at the start.
  const services = {
    clock,
    settings,
    events,
    data,
    sessions: createSessions(clock, data.people, () => settings.tokenLifetimeSeconds, signIns),
    mail: createOutbox(clock),
    idempotent: createIdempotentRequests(),
    storage: createObjectStorage(clock, traffic, faults),
    providers: createProviders(data.people),
    telegramBot: createTelegramBot(),
  }
  // Chat turns work on the other services, so they are made last from the finished set.
  return { ...services, turns: createChatTurns(services) }
}

export async function createSampleDeployment(
  options: SampleDeploymentOptions = {},
): Promise<SampleDeployment> {
  // Everything below shares this wrapped clock. Passing options.clock on instead would give parts
  // of the deployment a different time.
  const clock = createPastClock(options.clock ?? systemClock)
  const traffic = createTraffic(clock)
  const faults = createFaults()
  const world = createWorld(clock, options, traffic, faults)
  const { data, providers, settings, storage } = world
  const sockets = createSocketServer(socketHandlers(world), traffic)
  const storageServer = createAdaptorServer({ fetch: storage.app.fetch })
  // Port 0 lets the system pick a free port, so the origin is known only once the server listens.
  // It is set before seeding starts.
  storage.origin = `http://127.0.0.1:${await listen(storageServer, 0)}`
  await seedTeam(world, clock, options)

  const app = createApp(world, traffic, faults)
  const server = createAdaptorServer({ fetch: app.fetch })
  sockets.attach(server)
  // Keeps the port that was really taken, even when 0 was asked for. The origin contains it, and
  // comeBack needs the same one to keep that origin valid.
  const port = await listen(server, options.port ?? 0)

  const deployment: SampleDeployment = {
    ...world,
    origin: `http://127.0.0.1:${port}`,
    traffic,
    faults,
    sockets,
    // Code 1006 stands for a connection that broke off without a closing handshake. The storage
    // server keeps running meanwhile.
    async goDown() {
      sockets.drop(1006)
      await stop(server)
    },
    async comeBack() {
      // A connection of another program may have its port for a moment.
      for (let tries = 50; tries > 0; tries -= 1) {
        const isThere = await listen(server, port).catch(() => null)
        if (isThere) return
        await sleep(100)
      }
      // After 50 failed tries with 100 ms between them, about five seconds, this last try has no
      // catch, so its error reaches the caller.
      await listen(server, port)
    },
    async close() {
      await Promise.all([deployment.goDown(), stop(storageServer), providers.close()])
    },
  }
  apiRoutes(createRoutes(app.basePath('/v1'), data.access.allows), world)
  publicWebhookRoutes(createRoutes(app.basePath('/public'), data.access.allows), world)
  switchRoutes(createRoutes(app.basePath('/_test'), data.access.allows), deployment)
  app.get(LOGO_PATH, (context) =>
    settings.logo
      ? context.body(settings.logo, 200, { 'content-type': 'image/svg+xml' })
      : context.notFound(),
  )
  // Comes after the API routes because Hono tries handlers in the order in which they were
  // registered.
  servePages(app, options.pages ?? null)
  return deployment
}
