import { createServer, type Server, type Socket } from 'node:net'
import { listenOnBothAddresses } from '../loopback'

export interface SilentPort {
  number: number
  close(): void
}

/** A window waits a second or two; anyone else who connects must not use up the program's connections. */
const LONGEST_WAIT_MS = 60_000
const MAX_CONNECTIONS = 64

/**
 * Opens a port that accepts connections and never answers: new windows wait there for their first page.
 * Another user who listened there could fill the window.
 */
export async function openSilentPort(): Promise<SilentPort> {
  const servers = [createSilentServer(), createSilentServer()] as const
  const number = await listenOnBothAddresses(servers)
  return { number, close: () => servers.forEach((server) => server.close()) }
}

function createSilentServer(): Server {
  const server = createServer((socket: Socket) => {
    const limit = setTimeout(() => socket.destroy(), LONGEST_WAIT_MS).unref()
    socket.on('close', () => clearTimeout(limit))
    socket.on('error', () => {
      // The window has its page.
    })
    // Only a socket that is read from notices that the other side has gone.
    socket.resume().unref()
  })
  server.maxConnections = MAX_CONNECTIONS
  return server.unref()
}
