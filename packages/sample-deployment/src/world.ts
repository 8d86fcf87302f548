import type { DeploymentClock } from './clock.ts'
import type { Data } from './data/index.ts'
import type { Faults } from './http/faults.ts'
import type { IdempotentRequests } from './http/idempotency.ts'
import type { Traffic } from './http/traffic.ts'
import type { Outbox } from './outside/mail.ts'
import type { Providers } from './outside/providers.ts'
import type { TelegramBot } from './outside/telegramBot.ts'
import type { Sessions } from './sessions.ts'
import type { Settings } from './settings.ts'
import type { EventHub } from './sockets/eventHub.ts'
import type { ChatTurns } from './streams/chatStream/chatTurns.ts'
import type { SocketServer } from './sockets/socketServer.ts'
import type { ObjectStorage } from './outside/storage.ts'

/** What every API family works with: one deployment's records and services. */
export interface World {
  readonly clock: DeploymentClock
  readonly settings: Settings
  readonly data: Data
  readonly sessions: Sessions
  readonly events: EventHub
  readonly mail: Outbox
  readonly idempotent: IdempotentRequests
  readonly storage: ObjectStorage
  readonly providers: Providers
  readonly telegramBot: TelegramBot
  readonly turns: ChatTurns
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
