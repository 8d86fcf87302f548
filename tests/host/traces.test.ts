import { once } from 'node:events'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startHost, type TestHost } from './support'

const SECRET = 'sesame-and-poppy'
const NAMES = ['answer', 'draft', 'title', 'address'] as const

let home: string
let test: TestHost
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'home-'))
  vi.stubEnv('HOME', home)
  vi.stubEnv('XDG_CONFIG_HOME', join(home, '.config'))
  vi.stubEnv('XDG_CACHE_HOME', join(home, '.cache'))
  test = await startHost(join(home, '.config'))
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, force: true, maxRetries: 10 })
})

/** Where anything that was seen or typed lies on the disk. */
async function findTraces(): Promise<string[]> {
  const files = await readdir(home, { recursive: true, withFileTypes: true })
  const found: string[] = []
  for (const file of files.filter((entry) => entry.isFile())) {
    const path = join(file.parentPath, file.name)
    const bytes = await readFile(path)
    for (const name of NAMES) {
      const text = `${SECRET}-${name}`
      const isThere = bytes.includes(text) || bytes.includes(Buffer.from(text, 'utf16le'))
      if (isThere) found.push(`${name} in ${path.slice(home.length)}`)
    }
    if (path.endsWith('.dmp')) found.push(`crash dump in ${path.slice(home.length)}`)
  }
  return found
}

it('writes nothing of what a person sees or types to the disk', async () => {
  const server = createServer((_request, response) => {
    response.setHeader('Cache-Control', 'max-age=3600').end(`${SECRET}-answer`.repeat(100))
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  const origin = `http://127.0.0.1:${typeof address === 'object' && address?.port}`
  test.host.windows.admitOrigins(() => [origin])

  const window = await test.openWindow()
  await test.run(
    window,
    `fetch('${origin}/answer').then((answer) => answer.text()).then(() => {
      history.pushState(null, '', '/${SECRET}-address')
      document.title = '${SECRET}-title'
      document.body.innerHTML = '<textarea>'
    })`,
  )
  await test.drive(window, async (page) => {
    await page.locator('textarea').fill(`${SECRET}-draft`)
    await page.reload()
  })
  const reloaded = new Promise<void>((resolve) => window.onLoadStarted(resolve))
  const crash = test.drive(window, async (page) => {
    const session = await page.context().newCDPSession(page)
    await session.send('Page.crash')
  })
  await Promise.allSettled([crash, reloaded])
  await test.close({ keepData: true })
  server.close()
  expect(await findTraces()).toEqual([])
})
