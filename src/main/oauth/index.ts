import type { HostLinks, HostWindow } from '@loomwell/desktop-host'
import { LoomwellClientError } from '@main/loomwellClient/transport'
import type { Clock } from '@shared/time/clock'

interface FlowOptions {
  /** The API base of the deployment that the flow belongs to. */
  baseUrl: string
  /** Comes to the front once the user is done in the browser. */
  win: HostWindow
}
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

const unavailable = async () => {
  throw new LoomwellClientError(
    'backend_error',
    'Signing in with the browser is not available in this build.',
  )
}

export function createBrowserFlows(_deps: { links: HostLinks; clock: Clock }): BrowserFlows {
  return {
    googleLoginDesktopConnect: unavailable,
    microsoftSignInDesktopConnect: unavailable,
    googleIntegrationDesktopConnect: unavailable,
    microsoftIntegrationDesktopConnect: unavailable,
    workspaceAppOAuthDesktopConnect: unavailable,
    mcpDesktopConnect: unavailable,
  }
}
