import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream/promises'

/**
 * The speech engine reads from the internet through this program, which knows the ways of a company's network. Returns
 * what it has to write before an address. Nobody else can guess that.
 */
export async function openDoor(): Promise<string> {
  const secret = `/${randomUUID()}/`
  const server = createServer(async ({ url = '', headers }, response) => {
    const end = new AbortController()
    response.once('close', () => end.abort())
    try {
      if (!url.startsWith(secret)) throw new Error('This is for the speech engine.')
      const { range } = headers
      const answer = await fetch(url.slice(secret.length), {
        headers: { 'accept-encoding': 'identity', ...(range ? { range } : {}) },
        signal: end.signal,
      })
      response.statusCode = answer.status
      response.setHeaders(answer.headers)
      await pipeline((answer.body ?? []) as AsyncIterable<Uint8Array>, response)
    } catch {
      // It tries again.
      response.destroy()
    }
  })
  await once(server.listen(0, '127.0.0.1').unref(), 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}${secret}`
}
