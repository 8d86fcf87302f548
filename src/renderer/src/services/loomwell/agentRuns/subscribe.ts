export const MAX_SUBSCRIPTIONS = 50

/** The client's one frame on an agent-run stream. */
export interface AgentRunSubscribe {
  v: 1
  type: 'agent_run_subscribe'
  request_id: string
  mode: 'conversation' | 'owner'
  conversation_id: string | null
  after_status_seq: number | null
  /** Each run with the number of the last event already known. */
  subscriptions: { run_id: string; after_seq: number }[]
  /** Only on the stream's own socket: in a conversation's room the outer frame carries the token. */
  access_token?: string
}

type SubscribeInput = Omit<AgentRunSubscribe, 'v' | 'type' | 'subscriptions'> & {
  subscriptions: readonly { run_id: string; after_seq?: number }[]
}

export function serializeSubscribe(input: SubscribeInput): AgentRunSubscribe {
  const { mode, conversation_id, after_status_seq, subscriptions } = input
  if (mode === 'conversation' && !conversation_id) {
    throw new Error('Conversation subscriptions require a conversation ID.')
  }
  if (mode === 'owner' && (conversation_id !== null || after_status_seq !== null)) {
    throw new Error('Owner subscriptions have null conversation status.')
  }
  if (mode === 'owner' && subscriptions.length === 0) throw invalidSubscriptions()
  assertSubscribable(subscriptions.map((subscription) => subscription.run_id))
  return {
    v: 1,
    type: 'agent_run_subscribe',
    ...input,
    subscriptions: subscriptions.map(({ run_id, after_seq = 0 }) => ({ run_id, after_seq })),
  }
}

/** A subscription names at most 50 runs, each of them once. */
export function assertSubscribable(runIds: readonly string[]): void {
  if (runIds.length > MAX_SUBSCRIPTIONS || new Set(runIds).size !== runIds.length) {
    throw invalidSubscriptions()
  }
}

const invalidSubscriptions = () => new Error('Invalid Agent Run subscriptions.')
