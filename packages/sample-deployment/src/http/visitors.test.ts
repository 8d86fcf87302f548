/*
 * Checks which Host names are answered and which page origins may read the answer. The two are
 * decided separately: a foreign origin still gets 200, only without the header that admits it.
 */
import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { expect, test } from 'vitest'
import { createSampleDeployment } from '../index.ts'

// Columns: origin, host, status, admitted origin. The name localhost.shop.example only begins with
// localhost, so it is not admitted.
test.each([
  ['http://app.loomwell.localhost', 'localhost', 200, 'http://app.loomwell.localhost'],
  ['http://127.0.0.1:5173', '127.0.0.1', 200, 'http://127.0.0.1:5173'],
  ['https://shop.example', '127.0.0.1', 200, undefined],
  ['https://localhost.shop.example', '127.0.0.1', 200, undefined],
  ['null', '127.0.0.1', 200, undefined],
  ['http://shop.example', 'shop.example', 403, undefined],
])('answers a page of %s that calls it %s', async (origin, host, status, admitted) => {
  const deployment = await createSampleDeployment()
  const asked = request(`${deployment.origin}/_test/mails`, { headers: { origin, host } }).end()
  const [answer] = (await once(asked, 'response')) as [IncomingMessage]
  expect(answer.statusCode).toBe(status)
  expect(answer.headers['access-control-allow-origin']).toBe(admitted)
  answer.resume()
  await deployment.close()
})
