import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import {
  type BlueprintsAdmin,
  createBlueprintsAdmin,
} from '@renderer/services/loomwell/blueprints/blueprintsClient'
import type { BlueprintAdminStatus } from '@renderer/services/loomwell/blueprints/blueprintStatus'
import {
  type AppBlueprintClient,
  createAppBlueprintClient,
} from '@renderer/services/loomwell/integrations/appBlueprints'
import type {
  AppBlueprint,
  ToolProvider,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import {
  createTelegramBotClient,
  type TelegramBot,
  type TelegramBotClient,
} from '@renderer/services/loomwell/integrations/telegramBot'
import { createNotices, type Notices } from '@renderer/services/saving/notices'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { showRecord } from '@renderer/services/saving/useListSaving'
import { createResource, type Resource } from '@renderer/services/reading/useResource'
import { type Authorizations, createAuthorizations } from './createAuthorizations'
import { type AppStore, createAppStore } from './form/createAppStore'

/** Shows an application as the deployment has just answered it. */
export const showApp = (apps: Resource<AppBlueprint[]>, app: AppBlueprint): void =>
  showRecord(apps, app, ({ id }) => id)

/** What the whole deployment shares behind one credential each. */
export interface Applications {
  readonly client: AppBlueprintClient
  readonly store: AppStore
  /** Goes on, and is still under way, when people leave the form and come back. */
  readonly formSaving: Saving
  readonly telegram: TelegramBotClient
  readonly blueprintsAdmin: BlueprintsAdmin
  readonly notices: Notices
  readonly authorizations: Authorizations
  readonly apps: Resource<AppBlueprint[]>
  readonly imageProviders: Resource<ToolProvider[]>
  /** Null where there cannot be one. */
  readonly bot: Resource<TelegramBot | null>
  readonly blueprints: Resource<BlueprintAdminStatus>
}

/** One for each session: whoever leaves while an application is authorized in the browser hears how it went. */
export const applicationsOf = onePerConnection(createApplications)

function createApplications(connection: Connection): Applications {
  const client = createAppBlueprintClient(connection.transport)
  const telegram = createTelegramBotClient(connection.transport)
  const blueprintsAdmin = createBlueprintsAdmin(connection.transport)
  const notices = createNotices(connection.session)
  const apps = createResource(connection, { load: client.listAppBlueprints })
  return {
    client,
    store: createAppStore(client),
    formSaving: createSaving(connection.clock),
    telegram,
    blueprintsAdmin,
    notices,
    authorizations: createAuthorizations({
      client,
      notices,
      onAuthorized: (app) => showApp(apps, app),
    }),
    apps,
    imageProviders: createResource(connection, { load: client.listImageProviders }),
    bot: createResource(connection, { load: telegram.getTelegramBot }),
    blueprints: createResource(connection, { load: blueprintsAdmin.status }),
  }
}
