import { once } from 'node:events'
import { connect, createServer } from 'node:net'
import { expect, it } from 'vitest'
import { openSilentPort } from './silentPort'

it('leaves nobody else a place to answer new windows', async () => {
  const port = await openSilentPort()
  for (const host of ['127.0.0.1', '::1', '0.0.0.0', '::']) {
    const stranger = createServer().listen(port.number, host)
    await expect(once(stranger, 'listening'), host).rejects.toThrow(/EADDR|EAFNOSUPPORT/)
  }
  const visitor = connect(port.number, '127.0.0.1')
  await once(visitor, 'connect')
  visitor.destroy()
  port.close()
})
