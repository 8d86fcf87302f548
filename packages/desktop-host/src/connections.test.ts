import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createServer, type Server } from 'node:tls'
import { generate } from 'selfsigned'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Way } from './chromium/way'
import { createConnector } from './connections'

const HOUR_MS = 3_600_000

let folder: string
let server: Server
/** Whom the browser trusts. */
let certificates: string[]
const findWay = vi.fn()
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'connections-'))
  certificates = []
  findWay.mockImplementation(async (): Promise<Way | null> => {
    if (!server.listening) throw new Error('The browser does not get there either.')
    return certificates.length > 0 ? { proxy: null, certificates } : null
  })
})
afterEach(async () => {
  server.close()
  await rm(folder, { recursive: true })
})

/** Begins a server with a new certificate of its own. Returns that, and the port. */
async function serve(port = 0) {
  const { private: key, cert } = await generate([{ name: 'commonName', value: 'company' }], {
    keyType: 'ec',
    extensions: [{ name: 'subjectAltName', altNames: [{ type: 7, ip: '127.0.0.1' }] }],
  })
  server = createServer({ key, cert }, (visitor) => visitor.on('error', () => {}))
  await once(server.listen(port, '127.0.0.1'), 'listening')
  return { cert, port: (server.address() as AddressInfo).port }
}

it('asks the browser where that can help, and less and less often', async () => {
  const { cert, port } = await serve()
  certificates = [cert]
  const open = createConnector(findWay, join(folder, 'ways.json'))
  const isReached = () =>
    open({ host: '127.0.0.1', port }).then(
      (socket) => Boolean(socket.destroy()),
      () => false,
    )
  // The program has started without a window.
  findWay.mockResolvedValueOnce(undefined)
  expect(await isReached()).toBe(false)
  expect(await isReached()).toBe(true)
  expect(findWay).toHaveBeenCalledTimes(2)

  server.close()
  await once(server, 'close')
  expect(await isReached()).toBe(false)
  expect(findWay).toHaveBeenCalledTimes(2)

  // Somebody else has its place now, whom nobody trusts.
  await serve(port)
  certificates = []
  const start = performance.now()
  for (let passed = 0; passed < HOUR_MS; passed += 60_000) {
    vi.spyOn(performance, 'now').mockReturnValue(start + passed)
    expect(await isReached()).toBe(false)
  }
  expect(findWay.mock.calls.length).toBeLessThan(20)
})
