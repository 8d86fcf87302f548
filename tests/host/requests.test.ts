import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { HostWindow } from '@loomwell/desktop-host'
import { drawing } from '../support/drawing'
import { DOCUMENTS, PAGE_ORIGIN, startHost, type TestHost } from './support'

let test: TestHost
let window: HostWindow
let deployment: Deployment
let stranger: Deployment
/** Somewhere on the public web, as far as the browser knows. */
let web: Deployment

/** A server that knows nothing of the program's pages and admits none of them. */
interface Deployment {
  origin: string
  requests: { method?: string; url?: string; authorization?: string }[]
  server: Server
}

async function startDeployment(redirectTo?: () => string): Promise<Deployment> {
  const requests: Deployment['requests'] = []
  const server = createServer(async (request, response) => {
    const { method, url, headers } = request
    requests.push({ method, url, authorization: headers.authorization })
    if (url === '/away') {
      response.writeHead(302, { Location: `${redirectTo?.()}/caught` }).end()
      return
    }
    if (url === '/endless') {
      // No text, like any picture: the browser would write each zero with six letters.
      const bytes = Buffer.alloc(1e6, 0xff)
      const sendMore = () => void (response.write(bytes) ? sendMore() : undefined)
      response.on('drain', sendMore)
      sendMore()
      return
    }
    if (url?.startsWith('/drawing/')) {
      const type = url.endsWith('png') ? 'image/png, image/svg+xml' : 'image/svg+xml'
      response.setHeader('Content-Type', type).end(drawing(Number.parseInt(url.slice(9))))
      return
    }
    if (url === '/blurred' || url === '/dashed') {
      const content = url === '/blurred' ? BLURRED : DASHED
      response.setHeader('Content-Type', 'image/svg+xml').end(content)
      return
    }
    const status = url === '/missing' ? 404 : 200
    response.writeHead(status, {
      'Content-Type': 'application/json',
      'X-Length': await size(request),
    })
    response.end(JSON.stringify({ url }))
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return { origin: `http://127.0.0.1:${port}`, requests, server }
}

/** As small as a stamp, it is drawn at once. */
const BLURRED = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" viewBox="0 0 900 900">
  <filter id="blur">${'<feMorphology radius="300"/><feGaussianBlur stdDeviation="200"/>'.repeat(40)}</filter>
  <rect width="800" height="800" filter="url(#blur)"/>
</svg>`

/** The browser leaves the dashes away where there are too many, but not within a tile of the picture. */
const DASHED = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900">
  ${'<path fill="none" stroke="red" stroke-dasharray="0.001" d="M0 0h900v900h-900z"/>'.repeat(200)}
</svg>`

async function size(request: IncomingMessage): Promise<number> {
  let bytes = 0
  for await (const chunk of request) bytes += (chunk as Buffer).length
  return bytes
}

beforeAll(async () => {
  stranger = await startDeployment()
  deployment = await startDeployment(() => stranger.origin)
  web = await startDeployment(() => stranger.origin)
  const { host } = new URL(web.origin)
  test = await startHost(undefined, `--ip-address-space-overrides=${host}=public`)
  test.host.windows.admitOrigins(() => [deployment.origin])
  window = await test.openWindow()
})
afterAll(async () => {
  await test.close()
  deployment.server.close()
  stranger.server.close()
  web.server.close()
})

beforeEach(() => {
  for (const { requests } of [stranger, deployment, web]) requests.length = 0
})

const ask = (address: string, init: object = {}) =>
  test.run(
    window,
    `fetch(${JSON.stringify(address)}, ${JSON.stringify(init)})
      .then(async (answer) => [answer.status, await answer.json(), answer.headers.get('x-length')])`,
  )

it('lets the program’s pages call the admitted deployments as if they were at home', async () => {
  const headers = { Authorization: 'Bearer token', 'Content-Type': 'application/json' }
  const body = 'x'.repeat(5_000_000)
  expect(await ask(`${deployment.origin}/notes`, { method: 'PUT', headers, body })).toEqual([
    200,
    { url: '/notes' },
    '5000000',
  ])
  expect(await ask(`${deployment.origin}/missing`)).toEqual([404, { url: '/missing' }, '0'])
  expect(deployment.requests).toEqual([
    { method: 'PUT', url: '/notes', authorization: 'Bearer token' },
    { method: 'GET', url: '/missing', authorization: undefined },
  ])
})

it('admits no other server, and lets no token follow from one deployment to another', async () => {
  await expect(ask(`${stranger.origin}/notes`)).rejects.toThrow(/Failed to fetch/)
  test.host.windows.admitOrigins(() => [deployment.origin, stranger.origin])
  const headers = { Authorization: 'Bearer token' }
  await expect(ask(`${deployment.origin}/away`, { headers })).rejects.toThrow(/Failed to fetch/)
  expect(stranger.requests.map(({ url }) => url)).not.toContain('/caught')
  test.host.windows.admitOrigins(() => [deployment.origin])
})

it('admits the pages of the program alone, not what they frame', async () => {
  const answer = await test.run(
    window,
    `new Promise((resolve) => {
      onmessage = ({ data }) => resolve(data)
      const frame = document.createElement('iframe')
      frame.sandbox = 'allow-scripts'
      frame.srcdoc = \`<script>
        fetch('${deployment.origin}/notes').then(() => 'read', () => 'refused')
          .then((answer) => parent.postMessage(answer, '*'))
      <\\/script>\`
      document.body.append(frame)
    })`,
  )
  expect(answer).toBe('refused')
})

it('keeps frames away from this machine and its neighbours, from the first moment on', async () => {
  const answers = await test.run(
    window,
    `new Promise((resolve) => {
      onmessage = ({ data }) => resolve(data)
      const frame = document.createElement('iframe')
      frame.sandbox = 'allow-scripts'
      globalThis.framedPages = new Map([['key', \`<script type="module">
        new Image().src = '${stranger.origin}/framed'
        const ask = () => fetch('${stranger.origin}/framed', { mode: 'no-cors' }).then(() => 'read', () => 'refused')
        parent.postMessage([origin, await ask(), await ask()], '*')
      </script>\`]])
      frame.src = '${DOCUMENTS}key'
      document.body.append(frame)
    })`,
  )
  expect(answers).toEqual(['null', 'refused', 'refused'])
  expect(stranger.requests).toEqual([])
})

it('never hears how much a frame sends to the web', async () => {
  const concat = vi.spyOn(Buffer, 'concat')
  await test.run(
    window,
    `new Promise((resolve) => {
      onmessage = resolve
      const frame = document.createElement('iframe')
      globalThis.framedPages = new Map([['key', \`<script type="module">
        const body = new Uint8Array(5e6)
        await fetch('${web.origin}/taken', { method: 'POST', mode: 'no-cors', body })
        parent.postMessage('sent', '*')
      </script>\`]])
      frame.src = '${DOCUMENTS}key'
      document.body.append(frame)
    }).then(() => {})`,
  )
  expect(web.requests.map(({ url }) => url)).toEqual(['/taken'])
  const longest = Math.max(...concat.mock.results.map(({ value }) => value.length))
  expect(longest).toBeLessThan(1e6)
})

it('asks no program of this machine for an image that a text names, except a deployment', async () => {
  const { port } = new URL(stranger.origin)
  const addresses = [deployment.origin, stranger.origin, `http://localhost:${port}`]
  await test.run(
    window,
    `Promise.all(${JSON.stringify(addresses)}.map((origin) => new Promise((resolve) => {
      Object.assign(new Image(), { src: origin + '/image', onerror: resolve })
    }))).then(() => {})`,
  )
  expect(stranger.requests).toEqual([])
  expect(deployment.requests).toHaveLength(1)
})

it('lets texts and documents have what the public web offers, unless that leads back', async () => {
  const images = (name: string) => `<img src="${web.origin}/${name}"><img src="${web.origin}/away">`
  await test.run(
    window,
    `(async () => {
      globalThis.framedPages = new Map([['key', '${images('framed')}']])
      document.body.innerHTML = '${images('text')}<iframe src="${DOCUMENTS}key"></iframe>'
      const ends = [document.querySelector('iframe'), ...document.images]
      await Promise.all(ends.map((each) => new Promise((end) => (each.onload = each.onerror = end))))
    })()`,
  )
  expect(web.requests.map(({ url }) => url).sort()).toEqual(['/away', '/away', '/framed', '/text'])
  expect(stranger.requests).toEqual([])
})

it('gives up pictures that never end, and drawings that nobody could finish', async () => {
  const pictures = ['drawing/2', 'endless', 'drawing/9', 'blurred', 'dashed', 'drawing/9.png'].map(
    (name) => `${web.origin}/${name}`,
  )
  const logos = ['drawing/2', 'away', 'drawing/9'].map((name) => `${deployment.origin}/${name}`)
  const outcomes = await test.run(
    window,
    `Promise.all(${JSON.stringify([...pictures, ...logos])}.map((src) => new Promise((resolve) => {
      const end = ({ type }) => resolve(type)
      Object.assign(new Image(), { src, onload: end, onerror: end })
    })))`,
  )
  expect(outcomes).toEqual(['load', ...Array(5).fill('error'), 'load', 'error', 'error'])
  const isKept = (name: string) =>
    test.host.windows.findRefusedPicture(`${web.origin}/${name}#part`) !== undefined
  expect(['drawing/2', 'endless', 'drawing/9'].filter(isKept)).toEqual(['drawing/9'])
})

it('tries a drawing in a new page when the one for that has crashed', async () => {
  const show = (name: string) =>
    test.run(
      window,
      `new Promise((resolve) => {
        const end = ({ type }) => resolve(type)
        Object.assign(new Image(), { src: '${web.origin}/drawing/${name}', onload: end, onerror: end })
      })`,
    )
  expect(await show('2?before')).toBe('load')
  await test.drive(window, async (page) => {
    const browser = await page.context().browser()?.newBrowserCDPSession()
    if (!browser) throw new Error('The browser is gone.')
    const { targetInfos } = await browser.send('Target.getTargets')
    const targetId = targetInfos.find(({ url }) => url === 'about:blank')?.targetId ?? ''
    const attached = await browser.send('Target.attachToTarget', { targetId })
    await browser.send('Target.setDiscoverTargets', { discover: true })
    const gone = new Promise((resolve) => browser.once('Target.targetDestroyed', resolve))
    const message = JSON.stringify({ id: 1, method: 'Page.crash' })
    await browser.send('Target.sendMessageToTarget', { ...attached, message })
    await gone
  })
  expect(await show('2?after')).toBe('load')
})

it('lets no page connect to others directly', async () => {
  const candidates = await test.run(
    window,
    `new Promise(async (resolve) => {
      const found = []
      const connection = new RTCPeerConnection()
      connection.createDataChannel('any')
      connection.onicecandidate = ({ candidate }) =>
        candidate?.candidate ? found.push(candidate.candidate) : resolve(found)
      await connection.setLocalDescription(await connection.createOffer())
    })`,
  )
  expect(candidates).toEqual([])
})

it('serves the built pages at an origin that stays the same', async () => {
  const read = (path: string) =>
    test.run(
      window,
      `fetch(${JSON.stringify(path)}).then(async (answer) => [
        answer.status, answer.headers.get('content-type'), (await answer.text()).length > 0,
      ])`,
    )
  const page = [200, 'text/html;charset=utf-8', true]
  expect(await read('/')).toEqual(page)
  expect(await read('/settings/general')).toEqual(page)
  expect(await read('/missing.js')).toEqual([404, null, false])
  expect(await read('/..%2f..%2fsupport.ts')).toEqual([404, null, false])
  expect(await test.run(window, '[origin, isSecureContext]')).toEqual([PAGE_ORIGIN, true])
})

it('shows the pages of a development server at the same origin', async () => {
  const server = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html').end('<title>In the making</title>')
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const developmentServer = `http://127.0.0.1:${port}/`
  test.host.windows.servePages({ ...test.pages, developmentServer })
  const own = await test.openWindow()
  expect(await test.run(own, '[origin, document.title]')).toEqual([PAGE_ORIGIN, 'In the making'])
  test.host.windows.servePages(test.pages)
  server.close()
})
