import type { Connection } from '@renderer/services/session/connection'

interface RunningChat {
  connection: Connection | null
  conversationId: string | null
  isRunning: boolean
}

/**
 * Says when a sub-agent of a running chat has moved on: it may wait for a person now, which the turn that
 * sent it does not tell. The returned function takes the chat on screen, or null for none.
 */
export function followRunsOf(onMove: () => void): (chat: RunningChat | null) => void {
  let followed: Pick<RunningChat, 'connection' | 'conversationId'> | null = null
  let leave = () => {}

  return (chat) => {
    const { connection, conversationId } = chat?.isRunning ? chat : { ...chat, connection: null }
    if (!connection || !conversationId) {
      leave()
      leave = () => {}
      followed = null
      return
    }
    if (followed?.connection === connection && followed.conversationId === conversationId) return
    leave()
    followed = { connection, conversationId }
    const stream = connection.conversationEvents.openAgentRunStream({
      mode: 'chat',
      conversationId,
      subscriptions: [],
      onFrame(frame) {
        const isNews =
          frame.type === 'agent_run_conversation_status_end' ||
          (frame.type === 'agent_run_conversation_status' && frame.phase === 'live')
        if (isNews) onMove()
      },
    })
    leave = stream.close
  }
}
