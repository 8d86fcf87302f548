import type { Agent } from '../data/agents.ts'
import { chooseStory, type Story, type StoryAgent } from './agent.ts'
import { SECOND } from '../clock.ts'

/** What the builder can do besides what every agent can. */
export interface BuilderAgent extends StoryAgent {
  /** The agent that the wish names, or a new one. */
  subject(): { agent: Agent; isNew: boolean }
  /** Calls one of the builder's tools on an agent. */
  runTool(operation: string, agent: Agent): Promise<void>
  /** Adds the wish to the instructions of the agent's draft. */
  revise(agent: Agent, wish: string, isNew: boolean): void
}

/** Changes an agent as the message says. */
const reviseAgent: Story<BuilderAgent> = async (builder) => {
  const { agent, isNew } = builder.subject()
  await builder.say(isNew ? 'I start a draft for it.' : `I read what ${agent.name} does now.`)
  await builder.runTool('read_agent', agent)
  await builder.runTool('update_agent', agent)
  builder.revise(agent, builder.task, isNew)
  await builder.pause(SECOND)
  await builder.say(
    `The draft of **${agent.name}** now says so:\n\n> ${builder.task}\n\nReview it on the right and commit it when it reads well.`,
  )
}

export const builderStoryFor = (wish: string): Story<BuilderAgent> =>
  chooseStory<BuilderAgent>(
    [
      {
        word: /\bfail/i,
        name: 'fail',
        does: 'breaks off with an error',
        tell: (agent) =>
          agent.fail(
            'provider_error',
            'The model provider does not answer. Try again in a moment.',
          ),
      },
    ],
    wish,
    reviseAgent,
  )
