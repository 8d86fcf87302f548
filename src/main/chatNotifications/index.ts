import type { DesktopHost } from '@loomwell/desktop-host'
import type { ChatCompletion, ChatCompletionClick } from '@shared/bridge'
import { isUuid } from '@shared/ids/uuid'
import { having, text, type Check } from '@shared/json/checks'
import { textOf } from '@shared/json/records'
import type { Instances } from '../instances'
import type { PageCaller } from '../ipc/bridgeHandlers'
import type { MainWindow } from '../windows/mainWindow'
import { sendToWindow } from '../windows/messages'
import type { Readiness } from '../windows/readiness'

const MAX_NOTICES = 100

export interface ChatNotificationsDeps {
  host: DesktopHost
  instances: Pick<Instances, 'roster' | 'sessions'>
  mainWindow: MainWindow
  readiness: Readiness
}

const isCompletion: Check<ChatCompletion> = having({
  conversationId: isUuid,
  assistantMessageId: isUuid,
  accessToken: text,
})

/** Tells a user who looked away that an answer is ready. A click opens the conversation. */
export function createChatCompletionNotifications(deps: ChatNotificationsDeps) {
  const { host, instances, mainWindow, readiness } = deps
  const { roster, sessions } = instances
  const isOffered = () => host.platform !== 'linux' && host.notifications.isSupported
  /** What withdraws each notification, the oldest first. */
  const notices = new Map<string, () => void>()

  /** The newest token, as long as this user of this deployment is the one at work. */
  const tokenOf = (instanceId: string | null, userId: string) =>
    roster.activeId === instanceId && sessions.getSessionUser(instanceId)?.id === userId
      ? sessions.getSessionAccessToken(instanceId)
      : null

  function openConversation(
    conversationId: string,
    { instanceId, userId }: Pick<ChatCompletionClick, 'instanceId' | 'userId'>,
  ) {
    const currentToken = () => tokenOf(instanceId, userId)
    if (!currentToken()) return
    mainWindow.showMainWindow()
    if (host.platform === 'darwin') host.app.stealFocus()
    const window = mainWindow.current()
    if (!window) return
    readiness.whenReady(window, () => {
      const accessToken = currentToken()
      if (!accessToken) return
      sendToWindow(window, 'chat:completion-notification-open', {
        conversationId,
        accessToken,
        instanceId,
        userId,
      })
    })
  }

  return ({ window }: PageCaller, completion: unknown): void => {
    const { activeId } = roster
    const userId = sessions.getSessionUser(activeId)?.id
    if (!isOffered() || !userId || window !== mainWindow.current() || !isCompletion(completion))
      return
    const { accessToken, assistantMessageId, conversationId, conversationTitle } = completion
    if (accessToken !== tokenOf(activeId, userId)) return
    const key = JSON.stringify([activeId, userId, assistantMessageId])
    if (notices.has(key)) return

    let isClicked = false
    const withdraw = host.notifications.show({
      title: textOf(conversationTitle)?.trim() || 'Chat completed',
      body: 'Your Loomwell response is ready.',
      onClick() {
        if (isClicked) return
        isClicked = true
        openConversation(conversationId, { instanceId: activeId, userId })
      },
    })
    notices.set(key, withdraw)
    const [oldest] = notices
    if (oldest && notices.size > MAX_NOTICES) {
      const [oldestKey, withdrawOldest] = oldest
      withdrawOldest()
      notices.delete(oldestKey)
    }
  }
}
