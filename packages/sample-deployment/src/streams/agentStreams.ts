/*
 * Starts the three kinds of background workers and then hands out the channels and sockets through
 * which people follow them. Workers and sockets are not tied to each other directly; they meet in
 * the stores of the same world.
 */
import type { ChannelSource } from '../sockets/events.ts'
import type { SocketHandler } from '../sockets/socketServer.ts'
import type { World } from '../world.ts'
import { agentRunChannel, agentRunSocket } from './agentRunSocket.ts'
import { createRunStatusFeed } from './agentRunStatusFeed.ts'
import { startRunWorkers } from './agentRunWorkers.ts'
import { builderSocket } from './builderSocket.ts'
import { startBuilderWorker } from './builderWorker.ts'
import { workflowBuilderSocket } from './workflowBuilderSocket.ts'
import { startWorkflowBuilder } from './workflowBuilderWorker.ts'

export interface AgentStreams {
  channels: [string, ChannelSource][]
  sockets: [string, SocketHandler][]
}

/** Sets the agents to work and lets people follow them. */
export function startAgents(world: World): AgentStreams {
  const { data, sessions, settings } = world
  const { builder, chats, runs, workflowBuilder, workflows } = data
  startRunWorkers(world)
  startBuilderWorker(world)
  startWorkflowBuilder(world)

  const owners = { sessions, person: data.person }
  // One set of sources serves both the channel and the run socket. With a feed for each, the
  // status numbers would be counted separately.
  const sources = {
    runs,
    statuses: createRunStatusFeed(runs),
    conversation: chats.conversation,
  }
  // The setting is passed as a function, so a change made after the start is seen the next time it
  // is read.
  return {
    channels: [['agent_runs', agentRunChannel(sources, owners, () => settings.runsOnEventSocket)]],
    sockets: [
      ['/v1/agent-runs/stream', agentRunSocket(sources, owners)],
      ['/v1/v2/agent-builder/chats/stream', builderSocket(builder, owners)],
      [
        '/v1/workflow-builder/stream',
        workflowBuilderSocket({ builder: workflowBuilder, workflows, ...owners }),
      ],
    ],
  }
}
