/*
 * Turns what a person can do to a background run into commands: each method builds a RunCommand
 * and hands it to the function passed in, whose boolean becomes the method's result. The request
 * sits in send, so nothing reaches the client until that function calls it. Stop, clear and decide
 * take their idempotency keys from one map that lives as long as the returned methods, while steer
 * gets its key from the caller.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import type { BackgroundRunClient } from '@renderer/services/loomwell/agentRuns/backgroundRunClient'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import type { AgentRuns, RunAction } from './agentRunsState'

const MESSAGE_LIMIT = 4000

const clearedNotice = ({ working_list_cleared_at }: AgentRun): string =>
  working_list_cleared_at
    ? 'Run cleared from the working list. Its history remains available here.'
    : 'Run clear was accepted but the server has not reported the cleared state yet.'

export interface RunCommand {
  action: RunAction
  runId: string
  send(): Promise<AgentRun>
  notice?(run: AgentRun): string
}

export function createRunCommands(
  client: BackgroundRunClient,
  command: (command: RunCommand) => Promise<boolean>,
): Pick<AgentRuns, 'steer' | 'stop' | 'clear' | 'decide'> {
  const keys = new Map<string, string>()

  /** The same for each time that a person wants the same, so that the deployment does it once. */
  function keyOf(action: RunAction, subject: string): string {
    // Clearing run r1 twice finds the entry agent-run-clear:r1 and sends the same key again;
    // stopping r1 has an entry of its own.
    const name = `agent-run-${action}`
    const key = keys.get(`${name}:${subject}`) ?? `${name}-${uniqueId()}`
    keys.set(`${name}:${subject}`, key)
    return key
  }

  return {
    async steer(runId, text, key) {
      // Trimmed before it is cut, so leading white space uses up none of the 4000 characters.
      // White space alone sends no command and gives false.
      const message = text.trim().slice(0, MESSAGE_LIMIT)
      if (!message) return false
      return command({
        action: 'steer',
        runId,
        send: () =>
          client.steerBackgroundRun(runId, {
            message,
            idempotency_key: `agent-run-steer-${key}`,
          }),
      })
    },
    stop: (runId) =>
      command({
        action: 'stop',
        runId,
        send: () => client.stopBackgroundRun(runId, { idempotency_key: keyOf('stop', runId) }),
        notice: () => 'Stop requested.',
      }),
    clear: (runId) =>
      command({
        action: 'clear',
        runId,
        send: () => client.clearBackgroundRun(runId, { idempotency_key: keyOf('clear', runId) }),
        notice: clearedNotice,
      }),
    decide: (approval, decision, binding) =>
      command({
        action: 'approval',
        runId: approval.run_id,
        // The decision is part of the key's subject, so a different decision on the same approval
        // is a new request, while a repeat of the same one is not.
        send: () =>
          client.decideBackgroundRun(approval.run_id, {
            decision,
            idempotency_key: keyOf('approval', `${approval.id}:${decision}`),
            approval_id: approval.id,
            tool_call_id: approval.tool_call_id,
            action_hash: approval.action_hash,
            expected_policy_generation: approval.policy_generation,
            ...(binding && { native_knowledge_binding: binding }),
          }),
        notice: () => 'Approval decision recorded.',
      }),
  }
}
