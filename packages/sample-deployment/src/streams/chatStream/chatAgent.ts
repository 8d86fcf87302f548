import { SECOND } from '../../clock.ts'
import { isFinished } from '../../data/runs.ts'
import { newId } from '../../ids.ts'
import type { StoryAgent } from '../../stories/agent.ts'
import { sha256 } from '../../stories/documents.ts'
import type { World } from '../../world.ts'
import { bookEvent } from './calendar.ts'
import type { ChatStage } from './chatStage.ts'
import type { Turn } from './chatTurns.ts'

/** What an agent can do in a conversation besides what every agent can. */
export interface ChatAgent extends StoryAgent {
  readonly turnId: string
  /** Has other agents work, and waits for them. */
  delegate(tasks: Record<string, string>): Promise<string[]>
  /** Has a command run in the folder that a person connected, and waits for their computer. */
  runLocally(command: string): Promise<void>
  /** Puts something into the person's calendar; false when none is connected. */
  book(title: string): Promise<boolean>
  /** Sends an event that has no verb of its own. */
  tell(type: string, payload?: Record<string, unknown>): void
  /** Takes up what somebody said while it worked. */
  hear(message: string): Promise<void>
}

const COMPUTER_TIME = 5 * SECOND

export function createChatAgent(
  agent: StoryAgent,
  stage: ChatStage,
  { conversation, id: turnId, user }: Turn,
  world: Pick<World, 'clock' | 'data'>,
): ChatAgent {
  const { runs } = world.data
  return {
    ...agent,
    turnId,
    async delegate(tasks) {
      const launched = Object.entries(tasks).map(([alias, task]) =>
        runs.launch(
          {
            conversation_id: conversation.id,
            parent_turn_id: turnId,
            alias,
            agent_selector: alias.toLowerCase(),
            agent_name: alias,
            task,
          },
          user,
        ),
      )
      stage.tell('delegation_wait')
      const finished = new Promise<void>((done) => {
        const leave = runs.onEvent(() => {
          if (!launched.every(({ status }) => isFinished(status))) return
          leave()
          done()
        })
      })
      await agent.waitFor(stage.whileWaiting('waiting_for_subagents', finished))
      return launched.map((run) => run.delegated_result ?? 'It came back without a result.')
    },
    async runLocally(command) {
      const operation = {
        activity: 'tool_call',
        tool: 'localRunCommand',
        message: 'Running a command',
        command,
        call_id: newId(),
        operation_id: sha256(newId()),
      }
      agent.show({ ...operation, state: 'queued' })
      stage.tell('local_operation_wait')
      await stage.whileWaiting('awaiting_local_tool', agent.pause(COMPUTER_TIME))
      agent.show({ ...operation, state: 'running' })
      await agent.call({ ...operation, state: 'succeeded' })
    },
    async book(title) {
      const activity = bookEvent(world, user, title)
      if (activity) await agent.call(activity)
      return activity !== null
    },
    tell: stage.tell,
    async hear(message) {
      stage.note({ kind: 'steering', text: message })
      await agent.say(`\n\nYou also said: *${message}*. I keep to that from here on.`)
    },
  }
}
