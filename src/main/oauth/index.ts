import type { JsonRecord } from '@shared/json/records'
import { authPaths, encodeIdentifier, googleLoginUrlBody } from '@shared/loomwellProtocol'
import { httpJson, LoomwellClientError, rethrowAsClientError } from '../loomwellClient/transport'
import {
  validateGoogleIntegrationStatus,
  validateGoogleLoginResponse,
  validateGoogleOAuthStartResponse,
  validateMicrosoftIntegrationStatus,
  validateMicrosoftLoginResponse,
  validateMicrosoftOAuthStartResponse,
  validateMicrosoftSignInStart,
} from './answers'
import { runLoopbackConnect } from './loopback'
import { runPolledFlow, type FlowDeps, type FlowOptions, type PolledFlow } from './polledFlow'

type SignInOptions = FlowOptions & { inviteKey?: string }
type ConnectOptions = FlowOptions & { accessToken: string }

/** Authorizations that a user completes in the system's browser while a window waits. */
export interface BrowserFlows {
  googleLoginDesktopConnect(options: SignInOptions): Promise<unknown>
  microsoftSignInDesktopConnect(options: SignInOptions): Promise<unknown>
  googleIntegrationDesktopConnect(options: ConnectOptions): Promise<unknown>
  microsoftIntegrationDesktopConnect(options: ConnectOptions): Promise<unknown>
  workspaceAppOAuthDesktopConnect(options: ConnectOptions & { appKey: string }): Promise<unknown>
  mcpDesktopConnect(options: ConnectOptions & { connectionId: string }): Promise<unknown>
}

const GOOGLE_SIGN_IN: PolledFlow = {
  startPath: authPaths.googleUrl,
  readStart: validateGoogleOAuthStartResponse('login'),
  pollPath: authPaths.googlePoll,
  pollMembers: ['claim_id', 'poll_secret'],
  readResult: validateGoogleLoginResponse,
  timedOut: 'Google sign-in timed out. Please try again.',
}

const MICROSOFT_SIGN_IN: PolledFlow = {
  startPath: '/auth/microsoft/url',
  readStart: validateMicrosoftSignInStart,
  pollPath: '/auth/microsoft/poll',
  pollMembers: ['transaction_id', 'poll_secret'],
  readResult: validateMicrosoftLoginResponse,
  timedOut: 'Microsoft sign-in timed out. Please try again.',
}

const GOOGLE_CONNECTION: PolledFlow = {
  startPath: authPaths.googleUrl,
  readStart: validateGoogleOAuthStartResponse('connect_claim'),
  pollPath: '/integrations/google/claim',
  pollMembers: ['claim_id'],
  readResult: validateGoogleIntegrationStatus,
  timedOut: 'Google connection timed out. Please try again.',
}

const MICROSOFT_CONNECTION: PolledFlow = {
  startPath: '/integrations/microsoft/url',
  readStart: validateMicrosoftOAuthStartResponse('connect_claim'),
  pollPath: '/integrations/microsoft/claim',
  pollMembers: ['claim_id'],
  readResult: validateMicrosoftIntegrationStatus,
  timedOut: 'Microsoft connection timed out. Please try again.',
}

const WORKSPACE_APP = { name: 'Workspace App', callbackPath: '/oauth/workspace-app/callback' }
const MCP = { name: 'MCP', callbackPath: '/oauth/mcp/callback' }

/** The deployment asks the service meanwhile, and a code works only once. */
const EXCHANGE_TIMEOUT_MS = 30_000

export function createBrowserFlows(deps: FlowDeps): BrowserFlows {
  const connect = (flow: PolledFlow) => async (options: ConnectOptions) => {
    if (!options.accessToken.trim()) {
      throw new LoomwellClientError('unauthorized', 'Bearer authentication is required.', 401)
    }
    const startBody = { intent: 'connect_claim', completion: 'browser_poll' }
    return runPolledFlow(flow, startBody, options, deps)
  }
  const createPost = ({ baseUrl, accessToken }: ConnectOptions) => {
    const person = deps.getActivePerson()
    return (path: string, body: JsonRecord, timeoutMs?: number) =>
      httpJson(baseUrl, 'POST', path, {
        // The one from the beginning may run out while the person is in the browser.
        accessToken: person?.accessToken() ?? accessToken,
        body,
        timeoutMs,
        clock: deps.clock,
      })
  }

  return {
    googleLoginDesktopConnect: ({ baseUrl, win, inviteKey }) =>
      runPolledFlow(GOOGLE_SIGN_IN, googleLoginUrlBody({ inviteKey }), { baseUrl, win }, deps),
    microsoftSignInDesktopConnect: ({ baseUrl, win, inviteKey }) =>
      runPolledFlow(
        MICROSOFT_SIGN_IN,
        { invite_key: inviteKey?.trim() || undefined },
        { baseUrl, win },
        deps,
      ),
    googleIntegrationDesktopConnect: connect(GOOGLE_CONNECTION),
    microsoftIntegrationDesktopConnect: connect(MICROSOFT_CONNECTION),

    async workspaceAppOAuthDesktopConnect({ appKey, ...options }) {
      const post = createPost(options)
      const app = pathSegment(appKey)
      return runLoopbackConnect(
        {
          provider: WORKSPACE_APP,
          win: options.win,
          getAuthUrl: (redirect_uri) => post(`/admin/apps/${app}/oauth/url`, { redirect_uri }),
          exchange: ({ code, state, redirectUri }) =>
            post(
              '/admin/apps/oauth/exchange',
              { code, state, redirect_uri: redirectUri },
              EXCHANGE_TIMEOUT_MS,
            ),
        },
        deps,
      )
    },
    async mcpDesktopConnect({ connectionId, ...options }) {
      const post = createPost(options)
      const connection = `/integrations/mcp/${pathSegment(connectionId)}`
      return runLoopbackConnect(
        {
          provider: MCP,
          win: options.win,
          getAuthUrl: (redirect_uri, code_challenge) =>
            post(`${connection}/auth-url`, {
              runtime: 'desktop',
              redirect_uri,
              code_challenge,
              code_challenge_method: 'S256',
            }),
          exchange: ({ code, state, redirectUri, verifier }) =>
            post(
              `${connection}/exchange`,
              {
                runtime: 'desktop',
                code,
                state,
                redirect_uri: redirectUri,
                code_verifier: verifier,
              },
              EXCHANGE_TIMEOUT_MS,
            ),
        },
        deps,
      )
    },
  }
}

function pathSegment(id: string): string {
  try {
    return encodeIdentifier(id, encodeURIComponent)
  } catch (error) {
    return rethrowAsClientError(error)
  }
}
