import { join } from 'node:path'
import type { DesktopHost, HostWindow } from '@loomwell/desktop-host'
import { releaseIdentity } from '@shared/releaseIdentity'
import type { Clock } from '@shared/time/clock'
import { createAutoUpdater } from '../autoUpdater'
import { createCalendarAlerts } from '../calendarAlerts'
import { createDeepLinks } from '../deepLinks'
import { createDrafts, DRAFTS_FILE } from '../drafts'
import { createSecrets } from '../files/secrets'
import { createInstances, ROSTER_FILE, type Instances } from '../instances'
import { createLocalFolders } from '../localFolders'
import { createMeetings } from '../meetings'
import { createStartedClaims, STARTED_CLAIMS_FILE } from '../oauth/startedClaims'
import { createQuitGuard } from '../quit'
import { createSpeech } from '../speech'
import { createTray } from '../tray'
import { createWindowFactory } from '../windows/createWindow'
import { createMainWindow } from '../windows/mainWindow'
import { sendToWindows } from '../windows/messages'
import { createReadiness } from '../windows/readiness'
import { createWindowRoles } from '../windows/roles'
import { createWindowState } from '../windowState'
import { createRunning } from './running'
import { createTimeZone } from './timeZone'

export type Parts = ReturnType<typeof createParts>

interface PartsOptions {
  host: DesktopHost
  clock: Clock
  dataDirectory: string
  resources: string
}

/** Makes every part of the program and tells them of each other. Nothing runs yet. */
export function createParts({ host, clock, dataDirectory, resources }: PartsOptions) {
  const { windows, dialogs, links, screen } = host
  const secrets = createSecrets(host.keychain)
  const roles = createWindowRoles()
  const readiness = createReadiness(host.bridge)
  const windowState = createWindowState({ dataDirectory, screen, clock })
  const createWindow = createWindowFactory({ windows, links, clock, roles, readiness })

  const loadApp = (window: HostWindow) => {
    window.loadPage().catch((error) => console.error('[index] failed to load a page', error))
  }

  const drafts = createDrafts({ path: join(dataDirectory, DRAFTS_FILE), clock })
  const startedClaims = createStartedClaims({
    path: join(dataDirectory, STARTED_CLAIMS_FILE),
    clock,
  })
  const instances: Instances = createInstances({
    rosterPath: join(dataDirectory, ROSTER_FILE),
    secrets,
    clock,
    revokeLocalFolders: (instanceId) => localFolders.revokeInstance(instanceId),
    forgetPerson(instanceId) {
      drafts.forget(instanceId)
      startedClaims.forget(instanceId)
    },
    pushRoster: (roster) => sendToWindows(windows, 'instances:changed', roster),
    pushFrame: (frame) => sendToWindows(windows, 'events:frame', frame),
  })
  const localFolders = createLocalFolders({ dataDirectory, dialogs, secrets, clock, instances })

  const getMainWindow = () => mainWindow.current()
  const mainWindow = createMainWindow({
    createWindow,
    readiness,
    state: windowState,
    isSignedIn() {
      const { instances: all, activeId } = instances.sessions.publicRoster()
      return all.some(({ id, signedIn }) => signedIn && id === activeId)
    },
    restartIfReplaced() {
      if (!host.app.isReplaced() || meetings.recorder.isRecordingOrFinalizing()) return false
      host.app.relaunch()
      return true
    },
    loadApp,
    onCreated(window) {
      deepLinks.followMainWindow(window)
      updater.followMainWindow(window)
    },
  })
  const deepLinks = createDeepLinks({
    scheme: releaseIdentity.protocol,
    readiness,
    startedClaims,
    getActiveId: () => instances.roster.activeId,
    getMainWindow,
  })

  const { openMeetingSummary, showMainWindow, openDictationSettings } = mainWindow
  const speech = createSpeech({
    host,
    clock,
    dataDirectory,
    resources,
    getMainWindow,
    speechScope: () => speechScope(instances),
  })
  const meetings = createMeetings({
    host,
    clock,
    dataDirectory,
    instances,
    speech,
    getMainWindow,
    openMeetingSummary,
    openDictationSettings,
  })
  const quitGuard = createQuitGuard({
    clock,
    app: host.app,
    dialogs,
    recorder: meetings.recorder,
    drafts,
    getMainWindow,
  })
  const updater = createAutoUpdater({ host, clock, mayEnd: quitGuard.mayEnd })
  const tray = createTray({
    host,
    dictation: speech.dictation,
    showMainWindow,
    openDictationSettings,
  })

  const calendarAlerts = createCalendarAlerts({
    instances,
    notifications: host.notifications,
    power: host.power,
    clock,
    dataDirectory,
  })

  return {
    running: createRunning(),
    host,
    clock,
    dataDirectory,
    roles,
    readiness,
    windowState,
    createWindow,
    loadApp,
    instances,
    drafts,
    localFolders,
    mainWindow,
    deepLinks,
    startedClaims,
    speech,
    meetings,
    quitGuard,
    updater,
    tray,
    calendarAlerts,
    timeZone: createTimeZone(clock, host.power),
  }
}

/** Live words belong to one user of one deployment and end when either changes. */
function speechScope({ roster, sessions }: Instances): string | null {
  const user = sessions.getSessionUser(roster.activeId)
  return user?.is_active ? `${roster.activeId}::${user.id}` : null
}
