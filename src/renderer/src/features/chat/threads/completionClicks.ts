import type { ChatCompletionClick, LoomwellBridge } from '@shared/bridge'
import type { Session } from '@shared/session'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'

interface ClickPorts extends Pick<WorkspacePorts, 'connection'> {
  /** Absent on the web. */
  bridge?: { app: Pick<LoomwellBridge['app'], 'onChatCompletionClick'> }
  openChatConversation(id: string): Promise<void>
}

/**
 * Opens the conversation of a notice that somebody clicked. Returns a function that does so for a click
 * that came before its person was signed in.
 */
export function followCompletionClicks({
  bridge,
  connection,
  openChatConversation,
}: ClickPorts): () => void {
  let waiting: ChatCompletionClick | null = null

  function open() {
    const session = connection()?.session
    const click = waiting
    if (!session || !click) return
    waiting = null
    if (isFor(session, click)) void openChatConversation(click.conversationId)
  }

  bridge?.app.onChatCompletionClick((click) => {
    waiting = click
    open()
  })
  return open
}

/** The token may have been renewed since the click. */
const isFor = (session: Session, { accessToken, instanceId, userId }: ChatCompletionClick) =>
  accessToken === session.accessToken() ||
  (instanceId === session.instanceId && userId === session.userId)
