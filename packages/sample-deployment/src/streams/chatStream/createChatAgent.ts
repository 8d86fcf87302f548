/*
 * Adds to a story's agent what it can do in a conversation: delegate to other runs, use a
 * connected folder, ask for approval and take up messages. Each of these goes through the stage,
 * which sends the events and keeps the conversation's status, while pauses and waits go through
 * the agent. Tool calls are shown first in an unfinished state and then handed to agent.call in
 * their last one, under the same ids.
 */
import { SECOND } from '../../clock.ts'
import { selectorOf } from '../../data/agents.ts'
import { isFinished } from '../../data/runs.ts'
import { ApiError } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { Activity, StoryAgent } from '../../stories/agent.ts'
import type { ChatAgent, ChatWorld } from '../../stories/chat/chatAgent.ts'
import { sha256 } from '../../sha256.ts'
import type { ChatStage } from './chatStage.ts'
import type { Turn } from './chatTurns.ts'
import { createFolderHand } from './folderHand.ts'

const COMPUTER_TIME = 5 * SECOND

export function createChatAgent(
  agent: StoryAgent,
  stage: ChatStage,
  turn: Turn,
  world: ChatWorld,
): ChatAgent {
  const { conversation, id: turnId, presentation, user } = turn
  const { agents, localOutputs, runs } = world.data

  const folder = createFolderHand(agent, stage, turn, world.data)

  /** Tools say in different members how far they are. */
  async function run(activity: Activity) {
    const ids = { call_id: newId(), operation_id: sha256(newId()) }
    // An activity with state 'succeeded' is shown as 'running' for a second before it is called as
    // it came. One that has neither a state nor the action 'completed' is called at once.
    if (activity.state || activity['action'] === 'completed') {
      const progress = activity.state ? { state: 'running' as const } : { action: 'running' }
      // The order of the spreads matters: ids that the activity brings replace the new ones, and
      // the progress replaces its final state.
      agent.show({ ...ids, ...activity, ...progress })
      await agent.pause(SECOND)
    }
    await agent.call({ ...ids, ...activity })
  }
  return {
    ...agent,
    turnId,
    conversation,
    presentation,
    answer: stage.extras,
    world,
    run,
    async delegate(tasks) {
      const launched = Object.entries(tasks).map(([alias, task]) => {
        const known = agents.find(({ name }) => name === alias)
        return runs.launch(
          {
            conversation_id: conversation.id,
            parent_turn_id: turnId,
            alias,
            agent_selector: known ? selectorOf(known) : alias.toLowerCase(),
            agent_name: alias,
            task,
          },
          user,
        )
      })
      const finished = new Promise<void>((done) => {
        const leave = runs.onEvent(() => {
          // The launched runs are looked at again on each event, so this relies on the run store
          // changing those same objects.
          if (!launched.every(({ status }) => isFinished(status))) return
          leave()
          done()
        })
      })
      // The wait starts before the event goes out, so whoever reacts to the event already finds
      // the conversation waiting for subagents.
      const isOver = agent.waitFor(stage.whileWaiting('waiting_for_subagents', finished))
      stage.tell('delegation_wait')
      await isOver
      // Results keep the order of the tasks, not the order in which the runs finished.
      return launched.map((each) => each.delegated_result ?? 'It came back without a result.')
    },
    useFolder: folder.use,
    async runLocally(command, output) {
      // With a connected folder the command goes there, and the given output is not used.
      if (folder.isConnected()) return void (await folder.use('localRunCommand', { command }))
      const operation = {
        activity: 'tool_call',
        tool: 'localRunCommand',
        message: 'Running a command',
        command,
        call_id: newId(),
        operation_id: newId(),
      }
      agent.show({ ...operation, state: 'queued' })
      stage.tell('local_operation_wait')
      await stage.whileWaiting('awaiting_local_tool', agent.pause(COMPUTER_TIME))
      agent.show({ ...operation, state: 'running' })
      // Stored before the call succeeds, so the output can be found under the operation id once
      // the success is seen.
      localOutputs.set(operation.operation_id, { user_id: user.id, output })
      await agent.call({ ...operation, state: 'succeeded' })
    },
    async request({ ask, carryOut }) {
      // A refusal ends here, before carryOut has changed anything.
      if (!(await agent.waitFor(stage.approval(ask)))) return false
      try {
        carryOut?.()
        return true
      } catch (error) {
        // Somebody else was there first.
        if (error instanceof ApiError) return false
        throw error
      }
    },
    tell: stage.tell,
    async hear(message) {
      stage.note({ kind: 'steering', text: message })
      await agent.say(`\n\nYou also said: *${message}*. I keep to that from here on.`)
    },
  }
}
