import { once } from 'node:events'
import type { Server } from 'node:net'

/** Such a machine has no addresses of that kind, so nobody can listen there. */
const NO_SUCH_ADDRESS = ['EADDRNOTAVAIL', 'EAFNOSUPPORT']

/**
 * Has two servers listen on one port of "localhost", and returns its number. A browser looks for this machine
 * at ::1 first, then at 127.0.0.1, and another user may listen wherever the program does not.
 */
export async function listenOnBothAddresses([first, second]: readonly [
  Server,
  Server,
]): Promise<number> {
  for (;;) {
    await listen(first, '127.0.0.1', 0)
    const address = first.address()
    if (!address || typeof address === 'string') throw new Error('The port is closed.')
    const isOurs = await listen(second, '::1', address.port).then(
      () => true,
      (error: NodeJS.ErrnoException) => NO_SUCH_ADDRESS.includes(error.code ?? ''),
    )
    if (isOurs) return address.port
    await new Promise((resolve) => first.close(resolve))
  }
}

async function listen(server: Server, host: string, port: number) {
  server.listen(port, host)
  await once(server, 'listening')
}
