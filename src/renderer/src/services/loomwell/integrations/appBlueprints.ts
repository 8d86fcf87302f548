import { having, text } from '@shared/json/checks'
import { isWebAddress } from '@shared/text/webAddress'
import { admit, admitRows, InvalidAnswerError } from '../invalidAnswer'
import { commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isAppBlueprint,
  isAppUsage,
  isToolProvider,
  type AppBlueprint,
  type AppBlueprintChange,
} from './integrationRecords'

const CALLBACK_PATH = '/oauth/workspace-app/callback'
const hasUrl = having({ url: text })

export interface AppCredential {
  api_key: string
  /** The header that carries it. */
  header_name?: string
}

/** Some applications have no key; then their id names them. */
export const appName = ({ app_key, id }: Pick<AppBlueprint, 'app_key' | 'id'>): string =>
  app_key || id

export type AppBlueprintClient = ReturnType<typeof createAppBlueprintClient>

/** The applications that a whole deployment shares, for those who administer them. */
export function createAppBlueprintClient(
  transport: LoomwellTransport,
  /** What a web page leaves to authorize an application. */
  page: Pick<Location, 'origin' | 'assign'> = window.location,
) {
  const ask = commandsOf(transport.runCommand, 'loomwell_admin_')

  async function getWorkspaceAppOAuthUrl(appKey: string, redirectUri: string) {
    const { url } = admit(await ask('app_oauth_url', { appKey, redirectUri }), hasUrl)
    if (!isWebAddress(url)) throw new InvalidAnswerError('The application has no web address.')
    return url
  }

  return {
    listAppBlueprints: async () => admitRows(await ask('app_list'), isAppBlueprint),
    upsertAppBlueprint: async (payload: AppBlueprintChange) =>
      admit(await ask('app_upsert', { payload }), isAppBlueprint),
    /** The key is stored and never shown again. */
    setAppBlueprintKey: async (appKey: string, payload: AppCredential) =>
      admit(await ask('app_set_key', { appKey, payload }), isAppBlueprint),
    deleteAppBlueprint: (appKey: string) => ask('app_delete', { appKey }),
    getAppBlueprintUsage: async (appKey: string) =>
      admit(await ask('app_usage', { appKey }), isAppUsage),

    listSearchProviders: async () => admitRows(await ask('search_providers'), isToolProvider),
    listImageProviders: async () => admitRows(await ask('image_providers'), isToolProvider),

    /**
     * Signs the deployment in to an application. The program answers the application when that is done;
     * a web page leaves for the application, answers null, and is called back.
     */
    async startWorkspaceAppOAuthConnect(appKey: string): Promise<AppBlueprint | null> {
      const answer = await transport.runCommandOr(
        'loomwell_workspace_app_oauth_desktop_connect',
        { appKey },
        async () => {
          page.assign(await getWorkspaceAppOAuthUrl(appKey, page.origin + CALLBACK_PATH))
          return null
        },
      )
      return answer === null ? null : admit(answer, isAppBlueprint)
    },
    /** For the page that the application calls back. */
    exchangeWorkspaceAppOAuth: async (code: string, state: string) =>
      admit(
        await ask('app_oauth_exchange', {
          body: { code, state, redirect_uri: page.origin + CALLBACK_PATH },
        }),
        isAppBlueprint,
      ),
  }
}
