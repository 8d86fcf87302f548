import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it } from 'vitest'
import { openDoor } from './door'

it('ends a download that the speech engine gave up, also while the server is silent', async () => {
  const server = createServer()
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const end = new AbortController()
  const download = fetch(`${await openDoor()}http://127.0.0.1:${port}/model`, {
    signal: end.signal,
  })
  const [request] = await once(server, 'request')
  const closed = once(request.socket, 'close')
  end.abort(new Error('Enough.'))
  await expect(download).rejects.toThrow('Enough.')
  await closed
  server.close()
})
