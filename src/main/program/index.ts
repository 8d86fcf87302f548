import { join } from 'node:path'
import type { DesktopHost, PageSource } from '@loomwell/desktop-host'
import { releaseIdentity } from '@shared/releaseIdentity'
import type { Clock } from '@shared/time/clock'
import { CONTENT_SECURITY_POLICY } from '../windows/pagePolicy'
import { ensureRunningFromApplications } from './applicationsFolder'
import { bootParts } from './boot'
import { registerIpcHandlers } from './bridge'
import { followLaunchArguments } from './launchArguments'
import { createParts } from './parts'
import { createShutdown } from './shutdown'

/** The meeting bar has this long to say that it was clicked, and not the program. */
const ACTIVATION_DELAY_MS = 50

export interface ProgramOptions {
  host: DesktopHost
  clock: Clock
  pages: Omit<PageSource, 'contentSecurityPolicy'>
}

/** Brings the program up. Resolves when it runs, or when this launch has nothing to do. */
export async function startProgram({ host, clock, pages }: ProgramOptions): Promise<void> {
  const { app } = host
  const directoryName = releaseIdentity.userDataDir + (app.isPackaged ? '' : '.dev')
  const dataDirectory = join(app.applicationData, directoryName)
  app.setDataDirectory(dataDirectory)
  if (host.platform === 'win32') app.setModelId(releaseIdentity.appId)
  app.registerLinkScheme(releaseIdentity.protocol)

  const parts = createParts(host, clock, dataDirectory)
  const { deepLinks, instances, mainWindow } = parts
  app.onOpenLink(deepLinks.handleIncomingDeepLink)

  if (await ensureRunningFromApplications(host)) return
  const isOnlyInstance = await app.lockSingleInstance((launchArguments) => {
    mainWindow.showMainWindow()
    if (host.platform === 'darwin') app.stealFocus()
    void followLaunchArguments(parts, launchArguments)
  })
  if (!isOnlyInstance) {
    app.quit()
    return
  }

  host.windows.servePages({ ...pages, contentSecurityPolicy: CONTENT_SECURITY_POLICY })
  host.windows.admitOrigins(() =>
    instances.roster.instances.map(({ baseUrl }) => new URL(baseUrl).origin),
  )
  const window = mainWindow.create()
  await followLaunchArguments(parts, app.launchArguments)
  parts.speech.audioServer
    .startRecordingServer()
    .catch((error) => console.error('[index] failed to start recording audio server', error))

  const shutDown = createShutdown(parts)
  app.onShutdown(shutDown)
  parts.localFolders.start()
  registerIpcHandlers(parts, async () => {
    if (!(await parts.quitGuard.mayEnd())) return
    parts.updater.disableAutoInstallOnQuit()
    await shutDown()
    app.relaunch()
  })
  parts.loadApp(window)

  await bootParts(parts)
  app.onActivate(() => {
    clock.after(ACTIVATION_DELAY_MS, () => {
      const isMeetingBar = parts.speech.recorder.shouldSuppressMainWindowActivation()
      if (!isMeetingBar && !mainWindow.current()) mainWindow.showMainWindow()
    })
  })
}
