import type { DesktopHost } from '@loomwell/desktop-host'
import type { Instances } from '../instances'
import type { PageCaller } from '../ipc/bridgeHandlers'
import type { MainWindow } from '../windows/mainWindow'
import type { Readiness } from '../windows/readiness'

export interface ChatNotificationsDeps {
  host: DesktopHost
  instances: Pick<Instances, 'roster' | 'sessions'>
  mainWindow: MainWindow
  readiness: Readiness
}

/** Tells a user who looked away that an answer is ready. This build tells nobody. */
export const createChatCompletionNotifications =
  (_deps: ChatNotificationsDeps) =>
  (_caller: PageCaller, _completion: unknown): void => {}
