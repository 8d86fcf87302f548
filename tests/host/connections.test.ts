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
  const address = `https://localhost:${(server.address() as AddressInfo).port}`
  const { fetch } = globalThis
  const { globalAgent } = https
  try {
    for (const hasWindow of [false, true]) {
      const test = await startHost(undefined, trust)
      if (hasWindow) await test.openWindow()
      test.host.connections.followBrowser('/health')
      const answer = await globalThis.fetch(address)
      expect(await answer.text()).toBe('here')
      await test.close()
    }
  } finally {
    Object.assign(globalThis, { fetch })
    https.globalAgent = globalAgent
    server.close()
  }
})
