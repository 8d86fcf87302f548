import { join } from 'node:path'
import type { DesktopHost, PageSource } from '@loomwell/desktop-host'
import { releaseIdentity } from '@shared/releaseIdentity'
import type { Clock } from '@shared/time/clock'
import { CONTENT_SECURITY_POLICY } from '../windows/pagePolicy'
import { ensureRunningFromApplications } from './applicationsFolder'
import { bootParts } from './boot'
import { registerIpcHandlers } from './bridge'
import { followLaunchArguments } from './launchArguments'
import { createParts, type Parts } from './parts'
import { shutDown } from './shutdown'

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
  const dataDirectory = introduce(host)
  let begin = (_parts: Parts) => {}
  const running = new Promise<Parts>((resolve) => {
    begin = resolve
  })
  app.onOpenLink((link) => {
    void running.then(({ deepLinks }) => deepLinks.handleIncomingDeepLink(link))
  })

  if (await ensureRunningFromApplications(host)) return
  const isOnlyInstance = await app.lockSingleInstance((launchArguments) => {
    void running.then((parts) => followSecondLaunch(parts, launchArguments))
  })
  if (!isOnlyInstance) {
    app.quit()
    return
  }

  // Not earlier: the instance before this one may have written its files until it ended.
  const parts = createParts(host, clock, dataDirectory)
  const { instances, mainWindow } = parts
  host.windows.servePages({ ...pages, contentSecurityPolicy: CONTENT_SECURITY_POLICY })
  host.windows.admitOrigins(() =>
    instances.roster.instances.map(({ baseUrl }) => new URL(baseUrl).origin),
  )
  const window = mainWindow.create()
  await followLaunchArguments(parts, app.launchArguments)
  parts.speech.audioServer
    .startRecordingServer()
    .catch((error) => console.error('[index] failed to start recording audio server', error))

  app.onShutdown(() => shutDown(parts))
  parts.localFolders.start()
  registerIpcHandlers(parts)
  parts.loadApp(window)
  begin(parts)

  await bootParts(parts)
  app.onActivate(() => {
    clock.after(ACTIVATION_DELAY_MS, () => {
      const isMeetingBar = parts.speech.recorder.shouldSuppressMainWindowActivation()
      if (!isMeetingBar && !mainWindow.current()) mainWindow.showMainWindow()
    })
  })
}

/** Tells the system what this program is; answers where it keeps everything for this user. */
function introduce({ app, platform }: DesktopHost): string {
  const directoryName = releaseIdentity.userDataDir + (app.isPackaged ? '' : '.dev')
  const dataDirectory = join(app.applicationData, directoryName)
  app.setDataDirectory(dataDirectory)
  if (platform === 'win32') app.setModelId(releaseIdentity.appId)
  app.registerLinkScheme(releaseIdentity.protocol)
  return dataDirectory
}

function followSecondLaunch(parts: Parts, launchArguments: readonly string[]) {
  parts.mainWindow.showMainWindow()
  if (parts.host.platform === 'darwin') parts.host.app.stealFocus()
  void followLaunchArguments(parts, launchArguments)
}
