/*
 * Maps paths to socket handlers; agents are started once and supply both extra channels for the
 * event socket and sockets of their own.
 */
import { startAgents } from '../streams/agentStreams.ts'
import { chatStreamSocket } from '../streams/chatStream/socket.ts'
import type { World } from '../world.ts'
import { eventSocket } from './events.ts'
import type { SocketHandler } from './socketServer.ts'

/** What answers a socket, by its path. */
export function socketHandlers(world: World): ReadonlyMap<string, SocketHandler> {
  const agents = startAgents(world)
  // Entries from agents come last and would replace an equal path above.
  return new Map([
    ['/v1/events', eventSocket(world, new Map(agents.channels))],
    ['/v1/chat-stream', chatStreamSocket(world)],
    ...agents.sockets,
  ])
}
