import type { ServerType } from '@hono/node-server'
import { once } from 'node:events'

/** Returns the port taken. Nothing outside this machine can reach it. */
export async function listen(server: ServerType, port: number): Promise<number> {
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  if (!address || typeof address === 'string') throw new Error('Expected to listen on a port')
  return address.port
}

/** Stops listening and cuts every connection. */
export async function stop(server: ServerType): Promise<void> {
  if (!server.listening) return
  const closed = once(server, 'close')
  server.close()
  if ('closeAllConnections' in server) server.closeAllConnections()
  await closed
}
