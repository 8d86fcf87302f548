import { join } from 'node:path'
import { createChatCompletionNotifications } from '../chatNotifications'
import { createOnActiveDeployment } from '../ipc/activeDeployment'
import { appHandlers } from '../ipc/appHandlers'
import { registerBridgeHandlers } from '../ipc/bridgeHandlers'
import { draftHandlers } from '../ipc/draftHandlers'
import { instanceHandlers } from '../ipc/instanceHandlers'
import { createInvokeHandler } from '../ipc/invoke'
import { localFolderHandlers } from '../ipc/localFolderHandlers'
import {
  browserFlowCommands,
  fileCommands,
  pictureCommands,
  sessionCommands,
  windowStateCommands,
} from '../ipc/mainCommands'
import { personalValueHandlers } from '../ipc/personalValueHandlers'
import { windowHandlers } from '../ipc/windowHandlers'
import { commandHandlers } from '../loomwellClient/commands'
import { createBrowserFlows } from '../oauth'
import { findActivePerson } from '../oauth/activePerson'
import { createPrintPreview } from '../printPreview'
import { createFileSaver } from '../saveFiles'
import { createChatWindowOpener } from '../windows/chatWindows'
import { createDocumentWindowOpener } from '../windows/documentWindows'
import type { Parts } from './parts'

/** Connects everything that pages may ask for with the part that does it. */
export function servePageRequests(parts: Parts): void {
  const { host, clock, instances, roles, windowState, createWindow, loadApp, mainWindow } = parts
  const { app, bridge, dialogs, links, platform, windows } = host
  const { roster, sessions } = instances
  const onActiveDeployment = createOnActiveDeployment(instances)

  async function relaunch() {
    if (!(await parts.quitGuard.mayEnd())) return
    parts.updater.disableAutoInstallOnQuit()
    app.relaunch()
  }

  function untilSignOut(end: () => void) {
    const { activeId } = roster
    return sessions.onSessionAvailabilityChanged((instanceId) => {
      if (instanceId === activeId && !sessions.getSessionUser(instanceId)) end()
    })
  }

  const invoke = createInvokeHandler({
    instances,
    roles,
    onActiveDeployment,
    commandHandlers,
    canBeDrawn: windows.canBeDrawn,
    mainCommands: {
      ...sessionCommands(instances),
      ...browserFlowCommands(
        createBrowserFlows({
          links,
          clock,
          startedClaims: parts.startedClaims,
          getActivePerson: () => findActivePerson(instances),
        }),
        onActiveDeployment,
      ),
      ...pictureCommands(windows),
      ...fileCommands(
        createFileSaver({ dialogs }),
        createPrintPreview({
          directory: join(parts.dataDirectory, 'previews'),
          platform,
          windows,
          dialogs,
          links,
          clock,
          untilSignOut,
        }),
      ),
      ...windowStateCommands(windowState, mainWindow.current),
    },
  })

  registerBridgeHandlers(bridge, {
    'loomwell:invoke': invoke,
    ...instanceHandlers(instances, roles),
    ...windowHandlers({
      roles,
      getMainWindow: mainWindow.current,
      openDocumentWindow: createDocumentWindowOpener({
        createWindow,
        roster,
        state: windowState,
        loadApp,
      }),
      openChatWindow: createChatWindowOpener({ roster, sessions, createWindow, loadApp }),
    }),
    ...draftHandlers(parts.drafts, instances, windows),
    ...personalValueHandlers(parts.drafts, instances, windows),
    ...localFolderHandlers(parts.localFolders, mainWindow.current),
    ...appHandlers({ host, updater: parts.updater, tray: parts.tray, mainWindow, relaunch }),
    ...parts.speech.handlers,
    ...parts.meetings.handlers,
    'chat:completion-notification': createChatCompletionNotifications(parts),
  })
}
