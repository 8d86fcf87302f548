import { once } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'

export interface SilentPort {
  number: number
  close(): void
}

/** A window waits a second or two; anyone else who connects must not use up the program's connections. */
const LONGEST_WAIT_MS = 60_000
const MAX_CONNECTIONS = 64

/** Such a machine has no addresses of that kind, so nobody can listen there. */
const NO_SUCH_ADDRESS = ['EADDRNOTAVAIL', 'EAFNOSUPPORT']

/**
 * Opens a port that accepts connections and never answers: new windows wait there for their first page.
 * A browser looks for this machine at ::1 first, then at 127.0.0.1. Another user who listened on one of
 * them could fill the window, so the port is taken on both.
 */
export async function openSilentPort(): Promise<SilentPort> {
  for (;;) {
    const first = createSilentServer()
    const second = createSilentServer()
    await listen(first, '127.0.0.1', 0)
    const number = portOf(first)
    const isOurs = await listen(second, '::1', number).then(
      () => true,
      (error: NodeJS.ErrnoException) => NO_SUCH_ADDRESS.includes(error.code ?? ''),
    )
    const close = () => [first, second].forEach((server) => server.close())
    if (isOurs) return { number, close }
    close()
  }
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

async function listen(server: Server, host: string, port: number) {
  server.listen(port, host)
  await once(server, 'listening')
}

function portOf(server: Server): number {
  const address = server.address()
  if (!address || typeof address === 'string') throw new Error('The port is closed.')
  return address.port
}
