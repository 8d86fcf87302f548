import type { DesktopHost, PageSource } from '@loomwell/desktop-host'
import { LETTERS, PDFS } from '@shared/framedPages'
import type { Clock } from '@shared/time/clock'
import { CONTENT_SECURITY_POLICY, FRAMED_PAGES } from '../windows/pagePolicy'
import { bootParts } from './boot'
import { followLaunchArguments } from './launchArguments'
import { servePageRequests } from './pageRequests'
import { createParts, type Parts } from './parts'
import { shutDown } from './shutdown'

/** The meeting bar has this long to say that it was clicked, and not the program. */
const ACTIVATION_DELAY_MS = 50
/** At login the desktop's panel may start later than the program. */
const PANEL_PATIENCE_MS = 5_000

export interface ProgramOptions {
  host: DesktopHost
  clock: Clock
  pages: Omit<PageSource, 'contentSecurityPolicy' | 'framedPages'>
  /** The folder of the files that ship with the program. */
  resources: string
  /** People can use the program from now on. A busy desktop may keep the rest of it waiting for long. */
  onOpened?(): void
}

/** The program with its first window, unless it starts hidden. */
export interface Program {
  followLink(link: string): void
  followSecondLaunch(launchArguments: readonly string[]): void
  /** Starts what the window can do without. */
  boot(): Promise<void>
}

export async function openProgram(
  { host, clock, pages, resources }: ProgramOptions,
  dataDirectory: string,
): Promise<Program> {
  const parts = createParts({ host, clock, dataDirectory, resources })
  const { instances, mainWindow, deepLinks } = parts
  host.windows.servePages({
    ...pages,
    contentSecurityPolicy: CONTENT_SECURITY_POLICY,
    framedPages: FRAMED_PAGES,
    letters: LETTERS,
    pdfs: PDFS,
  })
  host.windows.admitOrigins(() =>
    instances.roster.instances.map(({ baseUrl }) => new URL(baseUrl).origin),
  )
  host.app.onShutdown(() => shutDown(parts))
  const window = host.app.startsHidden ? null : mainWindow.create()
  parts.running.start(parts.updater)
  await followLaunchArguments(parts, host.app.launchArguments)
  parts.running.start(parts.meetings.audioServer)
  parts.running.start(parts.localFolders)
  servePageRequests(parts)
  if (window) parts.loadApp(window)

  return {
    followLink: deepLinks.handleIncomingDeepLink,
    followSecondLaunch(launchArguments) {
      mainWindow.showMainWindow()
      if (host.platform === 'darwin') host.app.stealFocus()
      void followLaunchArguments(parts, launchArguments)
    },
    async boot() {
      await bootParts(parts)
      host.app.onActivate(() => showWindowWhenActivated(parts))
      if (!host.app.startsHidden) return
      host.app.onShutdown(clock.after(PANEL_PATIENCE_MS, () => showUnlessInTray(parts)))
    },
  }
}

/** Nobody would know of a program without a window and without an icon. */
function showUnlessInTray({ mainWindow, tray }: Parts) {
  if (!tray.isThere() && !mainWindow.current()) mainWindow.showMainWindow()
}

function showWindowWhenActivated({ clock, meetings, mainWindow }: Parts) {
  clock.after(ACTIVATION_DELAY_MS, () => {
    const isMeetingBar = meetings.recorder.shouldSuppressMainWindowActivation()
    if (!isMeetingBar && !mainWindow.current()) mainWindow.showMainWindow()
  })
}
