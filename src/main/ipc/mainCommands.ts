/*
 * Builds groups of commands that the program answers itself, each from the service it needs. Every
 * command receives the unchecked arguments of a page and the window that sent them, so the
 * functions here narrow or convert values before handing them on, or pass the whole record to a
 * service. The browser flows also go through onActiveDeployment to get their base URL, while the
 * window state commands first compare the sender with the main window.
 */
import type { HostWindow, HostWindows } from '@loomwell/desktop-host'
import { textOf, type JsonRecord } from '@shared/json/records'
import type { MainCommandName } from '@shared/loomwellProtocol/commands'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import type { Instances } from '../instances'
import type { BrowserFlows } from '../oauth'
import type { HandlePrintDocument } from '../printPreview'
import type { FileSaver } from '../saveFiles'
import type { WindowState } from '../windowState'
import type { OnActiveDeployment } from './activeDeployment'

/** A command that the program answers itself, for the window that sent it. */
type MainCommand = (args: JsonRecord, window: HostWindow) => unknown
/**
 * The record demands a handler for each command name. The groups below use "satisfies Partial",
 * which checks their signatures but keeps their exact names in the type, so that a name left out
 * when they are combined shows up as a type error.
 */
export type MainCommands = Readonly<Record<MainCommandName, MainCommand>>

export function sessionCommands({ rosterActions, roster }: Instances) {
  return {
    async loomwell_set_base_url({ baseUrl, instanceId }) {
      if (typeof baseUrl !== 'string' || !baseUrl) throw new Error('baseUrl is required.')
      // Without a usable instanceId the address is set for the instance that is active at the time
      // of the call.
      await rosterActions.setAddress(baseUrl, textOf(instanceId) ?? roster.activeId)
    },
    loomwell_auth_store_refresh_token: ({ refreshToken, instanceId }) =>
      rosterActions.storeRefreshToken(textOf(refreshToken) ?? '', textOf(instanceId)),
    loomwell_auth_read_refresh_token: () => rosterActions.readRefreshToken(),
    // Unlike the address above, no fallback is chosen here: an absent instanceId is handed on as
    // it is, and rosterActions decides what it means.
    loomwell_auth_clear_refresh_token: ({ instanceId }) =>
      rosterActions.clearRefreshToken(textOf(instanceId)),
  } satisfies Partial<MainCommands>
}

export function browserFlowCommands(flows: BrowserFlows, onActiveDeployment: OnActiveDeployment) {
  // Turns a sign-in flow into a command. The flow starts inside onActiveDeployment and receives
  // the sending window as well as the base URL.
  const signIn =
    (flow: BrowserFlows['googleLoginDesktopConnect']): MainCommand =>
    (args, win) =>
      onActiveDeployment(args, (baseUrl) =>
        flow({ baseUrl, inviteKey: textOf(args.inviteKey), win }),
      )
  // Does the same for flows that connect an account or app. Missing texts become empty strings,
  // because these flows take plain strings; a flow has to deal with an empty value itself.
  const connect =
    (
      flow: (options: {
        baseUrl: string
        accessToken: string
        appKey: string
        connectionId: string
        win: HostWindow
      }) => Promise<unknown>,
    ): MainCommand =>
    (args, win) =>
      onActiveDeployment(args, (baseUrl) =>
        flow({
          baseUrl,
          accessToken: textOf(args.accessToken) ?? '',
          appKey: textOf(args.appKey) ?? '',
          connectionId: textOf(args.connectionId) ?? '',
          win,
        }),
      )
  return {
    loomwell_auth_google_desktop_login: signIn(flows.googleLoginDesktopConnect),
    loomwell_auth_microsoft_desktop_login: signIn(flows.microsoftSignInDesktopConnect),
    loomwell_google_integration_desktop_connect: connect(flows.googleIntegrationDesktopConnect),
    loomwell_microsoft_integration_desktop_connect: connect(
      flows.microsoftIntegrationDesktopConnect,
    ),
    loomwell_workspace_app_oauth_desktop_connect: connect(flows.workspaceAppOAuthDesktopConnect),
    loomwell_mcp_desktop_connect: connect(flows.mcpDesktopConnect),
  } satisfies Partial<MainCommands>
}

export const pictureCommands = (windows: Pick<HostWindows, 'canBeDrawn' | 'findRefusedPicture'>) =>
  ({
    // Bytes of another type give false without asking the windows at all.
    loomwell_can_picture_be_drawn: ({ bytes, type }) =>
      bytes instanceof Uint8Array && windows.canBeDrawn({ bytes, type: String(type) }),
    /** Null for a picture that is missing for another reason. */
    loomwell_fetch_refused_picture({ url }) {
      const picture = windows.findRefusedPicture(String(url))
      if (!picture) return null
      return { bytes: new Uint8Array(picture.bytes), contentType: UNDRAWABLE_TYPE }
    },
  }) satisfies Partial<MainCommands>

export const fileCommands = (saver: FileSaver, print: HandlePrintDocument) =>
  ({
    loomwell_save_text_file: (args, window) => saver.handleSaveTextFile(args, window),
    loomwell_save_binary_file: (args, window) => saver.handleSaveBinaryFile(args, window),
    loomwell_print_document: (args) => print(args),
  }) satisfies Partial<MainCommands>

/** The main window's own size; other windows are told that nothing was done. */
export function windowStateCommands(state: WindowState, getMainWindow: () => HostWindow | null) {
  const isMain = (window: HostWindow) => window === getMainWindow()
  return {
    // For another window the comparison itself is the answer, false, and the state is not touched.
    // The same holds for restoring.
    loomwell_save_main_window_state: (_, window) => isMain(window) && state.main.save(window),
    loomwell_restore_main_window_state: (_, window) =>
      isMain(window) && state.restoreMainWindowState(window),
    loomwell_set_main_window_state_persistence({ enabled }, window) {
      // Any truthy value turns persistence on and a missing one turns it off; a call from another
      // window changes nothing.
      if (isMain(window)) state.setMainWindowStatePersistence(Boolean(enabled))
    },
  } satisfies Partial<MainCommands>
}
