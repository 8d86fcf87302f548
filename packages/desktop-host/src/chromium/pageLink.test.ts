import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { once } from 'node:events'
import { expect, it, vi } from 'vitest'
import { findBrowser } from './executable'
import { browserFlags } from './flags'
import { createPageLink } from './pageLink'
import { startBrowserProcess } from './process'
import { navigate } from './window'

it('connects the program’s own page, and no other that comes into its window', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'link-'))
  const executable = process.env.LOOMWELL_BROWSER ?? findBrowser() ?? ''
  const browser = await startBrowserProcess(executable, [
    ...browserFlags('test', folder),
    '--headless',
  ])
  const { protocol } = browser
  const server = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html').end('<title>Somebody</title>')
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo

  const { targetId } = await protocol.browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await protocol.browser.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  const page = protocol.session(sessionId)
  await page.send('Page.enable')
  await page.send('Page.setLifecycleEventsEnabled', { enabled: true })
  const origin = `http://localhost:${port}`
  const receive = vi.fn()
  const link = createPageLink({ origin, messageFolder: () => folder, receive })
  await link.attach(page, targetId)

  const grab = async () => {
    const { result } = await page.send('Runtime.evaluate', {
      expression: `(() => {
        let port = null
        addEventListener('#port', (event) => { port = event.relatedTarget }, true)
        dispatchEvent(new Event('#connect'))
        return port !== null
      })()`,
    })
    return result.value as unknown
  }
  await navigate(page, `http://127.0.0.1:${port}/`)
  expect(await grab()).toBe(false)
  await expect(link.pathOfFile(1)).rejects.toThrow()

  await navigate(page, origin)
  expect(await grab()).toBe(true)
  expect(await grab()).toBe(false)

  await browser.close()
  server.close()
  await rm(folder, { recursive: true, force: true, maxRetries: 10 })
})
