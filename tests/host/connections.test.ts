import { once } from 'node:events'
import https from 'node:https'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { makeCompanyCertificate } from '../support/companyCertificate'
import { startHost } from './support'

it('reaches a server whom only the browser trusts, also before there is a window', async () => {
  const { trust, ...certificate } = await makeCompanyCertificate('localhost')
  const server = https.createServer(certificate, (_request, answer) => answer.end('here'))
  await once(server.listen(0), 'listening')
  const { fetch } = globalThis
  const { globalAgent } = https
  const test = await startHost(undefined, trust)
  try {
    test.host.connections.followBrowser('/health')
    const { port } = server.address() as AddressInfo
    const answer = await globalThis.fetch(`https://localhost:${port}`)
    expect(await answer.text()).toBe('here')
  } finally {
    Object.assign(globalThis, { fetch })
    https.globalAgent = globalAgent
    await test.close()
    server.close()
  }
})
