/*
 * Provides the steps of a turn that depend on somebody else: a person's approval, other agents'
 * runs, and a command on the person's computer. Each one ends the preamble, records in the turn's
 * log what it waits for, and then suspends in `waitFor` under a named state. They share the turn,
 * its conversation and its log through the workplace.
 */
import { isoTime, MINUTE, SECOND } from '../../clock.ts'
import { isFinished } from '../../data/runs.ts'
import { newId } from '../../ids.ts'
import type { Workplace } from './agent.ts'
import { sha256 } from './documents.ts'

export interface HelperHands {
  /** Waits for a person to allow a change. */
  ask(tool: string, path: string, content: string): Promise<boolean>
  /** Has other agents work, and waits for them. */
  delegate(tasks: Record<string, string>): Promise<string[]>
  /** Has a command run in the folder that a person connected, and waits for their computer. */
  runLocally(command: string): Promise<void>
}

const COMPUTER_TIME = 5 * SECOND

export function helperHands(workplace: Workplace): HelperHands {
  const { act, log, pause, turn, waitFor, workbook, world } = workplace
  const { clock, data } = world
  const { conversation, user } = turn

  // The hash covers path and content together, so a change to either gives another one.
  // `base_revision` is null where the user has no file at that path yet.
  const proposal = (id: string, tool: string, path: string, content: string) => ({
    id,
    conversation_id: conversation.id,
    turn_id: turn.id,
    tool_name: tool,
    intent: 'content',
    preview_kind: 'content',
    grant_eligibility: 'one_shot',
    canonical_args_hash: sha256(path + content),
    intent_json: { operation: tool, affected_paths: [path], surface: 'loomwell' },
    preview_json: { resulting_content: content },
    approval_policy_generation: conversation.approval_policy_generation,
    expires_at: isoTime(clock.now() + 30 * MINUTE),
    base_revision: data.knowledge.find(path, user)?.revision ?? null,
    state: 'pending_human',
    human_decision: null,
    created_at: isoTime(clock.now()),
    updated_at: isoTime(clock.now()),
  })

  return {
    async ask(tool, path, content) {
      // Nothing is proposed or logged in this mode; the change counts as allowed at once.
      if (conversation.approve_mode === 'always') return true
      workbook.endPreamble()
      const proposal_id = newId()
      // Requested before the proposal becomes visible in the conversation and the log, so that the
      // decision is already awaited when somebody can make it.
      const decided = data.decision(proposal_id)
      conversation.pending_proposals.push(proposal(proposal_id, tool, path, content))
      log.record(turn.id, 'approval_requested', { proposal_id, state: 'pending_human' })
      // Any decision other than `allow` counts as a denial.
      const allowed = (await waitFor('awaiting_approval', decided)) === 'allow'
      const state = allowed ? 'succeeded' : 'denied'
      log.record(turn.id, 'approval_decision', { proposal_id, state })
      return allowed
    },
    async delegate(tasks) {
      workbook.endPreamble()
      // The runs keep the order of the entries, and the results below rely on it. The alias serves
      // as the name, and in lower case as the selector: `Scout` selects `scout`.
      const runs = Object.entries(tasks).map(([alias, task]) =>
        data.runs.launch(
          {
            conversation_id: conversation.id,
            parent_turn_id: turn.id,
            alias,
            agent_selector: alias.toLowerCase(),
            agent_name: alias,
            task,
          },
          user,
        ),
      )
      log.record(turn.id, 'delegation_wait')
      // Statuses are looked at only when an event arrives. There must be no `await` between the
      // launches and this subscription, or the last run could finish unheard and the turn would
      // wait on.
      const finished = new Promise<void>((done) => {
        const leave = data.runs.onEvent(() => {
          if (!runs.every(({ status }) => isFinished(status))) return
          // Unsubscribes first, so that later events do not check these runs again.
          leave()
          done()
        })
      })
      await waitFor('waiting_for_subagents', finished)
      // Read from the same run objects after the wait, one text for each task. Only a null or
      // undefined result is replaced; an empty text stays.
      return runs.map(({ delegated_result: result }) => result ?? 'It came back without a result.')
    },
    async runLocally(command) {
      // One `call_id` and one `operation_id` for all three states, so that they can be told to
      // belong to the same call.
      const operation = {
        activity: 'tool_call',
        tool: 'localRunCommand',
        message: 'Running a command',
        command,
        call_id: newId(),
        operation_id: sha256(newId()),
      }
      workbook.endPreamble()
      log.record(turn.id, 'activity', { ...operation, state: 'queued' })
      log.record(turn.id, 'local_operation_wait')
      // The wait is a fixed five seconds of the deployment's clock and does not depend on the
      // command.
      await waitFor('awaiting_local_tool', pause(COMPUTER_TIME))
      log.record(turn.id, 'activity', { ...operation, state: 'running' })
      await act({ ...operation, state: 'succeeded' })
    },
  }
}
