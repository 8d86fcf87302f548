import { recordOf } from '@shared/json/records'
import type { AgentRunFrame, AgentRunFrameOf } from './frames'
import type { AgentRunSubscribe } from './subscribe'

/** Whether the deployment acknowledges exactly what was asked for. */
export const acknowledges = (
  ack: AgentRunFrameOf<'agent_run_subscribe_ack'>,
  request: AgentRunSubscribe,
): boolean =>
  ack.request_id === request.request_id &&
  ack.mode === request.mode &&
  ack.conversation_id === request.conversation_id &&
  ack.runs.length === request.subscriptions.length &&
  request.subscriptions.every(({ run_id, after_seq }) =>
    ack.runs.some(
      (run) =>
        run.run_id === run_id && run.after_seq === after_seq && run.replay_high_water >= after_seq,
    ),
  )

/**
 * What followers hear in place of a message that broke the rules: to start over with the run or the
 * status feed that it names, or that the stream has failed when it names neither.
 */
export function recoveryFrame(
  message: unknown,
  { subscriptions, conversation_id }: Pick<AgentRunSubscribe, 'subscriptions' | 'conversation_id'>,
  failure: string,
): AgentRunFrame {
  const named = recordOf(message)
  const resync = { v: 1, type: 'agent_run_resync', reason: 'sequence_invariant_failed' } as const
  const run = subscriptions.find(({ run_id }) => run_id === named.run_id)
  if (run) return { ...resync, scope: 'run', run_id: run.run_id, conversation_id: null }
  if (conversation_id !== null && named.conversation_id === conversation_id) {
    return { ...resync, scope: 'conversation_status', run_id: null, conversation_id }
  }
  return {
    v: 1,
    type: 'agent_run_error',
    code: 'internal_error',
    message: failure,
    request_id: null,
    run_id: null,
  }
}
