import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer as createProxy } from 'node:http'
import https from 'node:https'
import { syncBuiltinESMExports } from 'node:module'
import { connect, createServer, type AddressInfo } from 'node:net'
import os, { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { generate } from 'selfsigned'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Way } from './chromium/way'
import { connectLikeBrowser, createConnector } from './connections'

const HOUR_MS = 3_600_000

let folder: string
let server: https.Server
/** Whom the browser trusts. */
let certificates: string[]
const findWay = vi.fn()
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'connections-'))
  certificates = []
  findWay.mockReset().mockImplementation(async (): Promise<Way | null> => {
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
    extensions: [
      {
        name: 'subjectAltName',
        altNames: [
          { type: 7, ip: '127.0.0.1' },
          { type: 2, value: 'company.localhost' },
        ],
      },
    ],
  })
  server = https.createServer({ key, cert }, (request, answer) => request.pipe(answer))
  await once(server.listen(port, '127.0.0.1'), 'listening')
  return { cert, port: (server.address() as AddressInfo).port }
}

it('asks the browser where that can help, and less and less often', async () => {
  const { cert, port } = await serve()
  certificates = [cert]
  const open = createConnector(findWay, join(folder, 'proxies.json'))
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

it('asks the browser in a new network about a server that it was still reaching in the old one', async () => {
  const { cert, port } = await serve()
  certificates = [cert]
  const open = createConnector(findWay, join(folder, 'proxies.json'))
  const networkInterfaces = vi.spyOn(os, 'networkInterfaces')
  syncBuiltinESMExports()
  const reached = open({ host: '127.0.0.1', port })
  networkInterfaces.mockReturnValue({})
  await expect(open({ host: '127.0.0.1', port: 2 })).rejects.toThrow('ECONNREFUSED')
  ;(await reached).destroy()
  server.close()
  findWay.mockClear()
  await expect(open({ host: '127.0.0.1', port })).rejects.toThrow('ECONNREFUSED')
  expect(findWay).toHaveBeenCalled()
  networkInterfaces.mockRestore()
  syncBuiltinESMExports()
})

it('trusts a company for an hour, and not from one start to the next', async () => {
  const { cert, port } = await serve()
  const file = join(folder, 'proxies.json')
  const reach = async (open: ReturnType<typeof createConnector>) =>
    (await open({ host: '127.0.0.1', port })).destroy()
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  for (const open of [createConnector(findWay, file), createConnector(findWay, file)]) {
    certificates = [cert]
    await reach(open)
    vi.advanceTimersByTime(HOUR_MS - 1)
    certificates = []
    await reach(open)
    vi.advanceTimersByTime(1)
    await expect(reach(open)).rejects.toThrow('self-signed certificate')
  }
  vi.useRealTimers()
})

it('leads `fetch` and `node:https` through a proxy', async () => {
  const { cert, port } = await serve()
  const asked: (string | undefined)[] = []
  const proxy = createProxy()
  proxy.on('connect', ({ url, headers }, visitor) => {
    asked.push(url, headers.host)
    visitor.write('HTTP/1.1 200 OK\r\n\r\n')
    visitor.pipe(connect(port, '127.0.0.1')).pipe(visitor)
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const way = { host: '127.0.0.1', port: (proxy.address() as AddressInfo).port }
  findWay.mockResolvedValue({ proxy: way, certificates: [cert] })
  const address = 'https://company.localhost/'
  const { globalAgent } = https
  const options = connectLikeBrowser(findWay, join(folder, 'proxies.json'))
  try {
    const answer = await fetch(address, { method: 'POST', body: 'by fetch', ...options })
    expect(await answer.text()).toBe('by fetch')
    const request = https.request(address, { method: 'POST' }).end('by https')
    const [response] = await once(request, 'response')
    // That of the proxy says nothing of the server.
    expect(response.socket.remoteAddress).toBe('')
    expect(await text(response)).toBe('by https')
    expect(new Set(asked)).toEqual(new Set(['company.localhost:443']))
  } finally {
    https.globalAgent = globalAgent
    proxy.close()
  }
})

it('gives up a proxy that says nothing', async () => {
  const proxy = createServer()
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const way = { host: '127.0.0.1', port: (proxy.address() as AddressInfo).port }
  findWay.mockResolvedValue({ proxy: way })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const open = createConnector(findWay, join(folder, 'proxies.json'))
  const socket = open({ host: '127.0.0.1', port: 2 })
  const [visitor] = await once(proxy, 'connection')
  vi.advanceTimersByTime(HOUR_MS)
  vi.useRealTimers()
  await expect(socket).rejects.toThrow('ECONNREFUSED')
  await once(visitor.resume(), 'close')
  proxy.close()
})
