import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { once } from 'node:events'
import { createServer as createProxy } from 'node:http'
import { connect, type AddressInfo, type Server } from 'node:net'
import { createServer } from 'node:tls'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { recordOf } from '@shared/json/records'
import { makeCompanyCertificate } from '../support/companyCertificate'
import { eventually } from '../support/eventually'
import { signIn } from '../support/signIn'
import { createUser, type UserOfProgram } from './runProgram'

/** Only the proxy knows where it leads. */
const ADDRESS = 'https://company.localhost'

let deployment: SampleDeployment
let user: UserOfProgram
const servers: Server[] = []
/** Whatever else asked the proxy for a way. */
const strangers: (string | undefined)[] = []

async function listen(server: Server): Promise<number> {
  servers.push(server)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}

beforeAll(async () => {
  deployment = await createSampleDeployment()
  const target = Number(new URL(deployment.origin).port)
  const { trust, ...certificate } = await makeCompanyCertificate('company.localhost')
  const front = await listen(
    createServer(certificate, (visitor) => {
      const inner = connect(target, '127.0.0.1')
      visitor.pipe(inner).pipe(visitor)
      visitor.on('error', () => inner.destroy())
      inner.on('error', () => visitor.destroy())
    }),
  )
  const proxy = createProxy(({ url }, answer) => {
    // Here even the empty page of a new window comes by.
    if (!url?.includes('localhost')) strangers.push(url)
    answer.writeHead(502).end()
  })
  proxy.on('connect', ({ url }, visitor) => {
    if (url !== 'company.localhost:443') {
      strangers.push(url)
      visitor.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
      return
    }
    const inner = connect(front, '127.0.0.1')
    visitor.write('HTTP/1.1 200 OK\r\n\r\n')
    visitor.pipe(inner).pipe(visitor)
    visitor.on('error', () => inner.destroy())
    inner.on('error', () => visitor.destroy())
  })
  user = await createUser({
    browserArguments: [
      `--proxy-server=127.0.0.1:${await listen(proxy)}`,
      '--proxy-bypass-list=<-loopback>',
      trust,
    ],
  })
})

afterAll(async () => {
  await user.close()
  for (const server of servers) server.close()
  await deployment.close()
})

/** Of the program itself: its pages follow other events. */
const programSockets = () =>
  deployment.traffic.frames.filter(
    ({ frame }) => String(recordOf(frame).channels) === 'knowledge,notifications,deployment',
  ).length

it('reaches a deployment to which only the browser knows the way, and whom only the browser trusts', async () => {
  const first = await user.run()
  await first.page.getByLabel('Loomwell URL').fill(ADDRESS)
  // On a busy machine the browser may look for the way longer than people are asked to wait.
  await eventually(async () => {
    await first.page.keyboard.press('Enter')
    await first.page.getByLabel('Email').waitFor({ timeout: 6000 })
  })
  await signIn(first.page)
  await first.quit()
  // The program asks before there is a browser that could tell.
  const { page } = await user.run()
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
  await expect.poll(programSockets).toBe(2)
  // Browsers like to tell their maker that they have started.
  expect(strangers).toEqual([])
})
