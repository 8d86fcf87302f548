import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { HostWindow } from '@loomwell/desktop-host'
import { pdfShown } from '../support/browser'
import { eventually } from '../support/eventually'
import { processesWith, startHost, type TestHost } from './support'

const LIMIT_MS = 10_000

let test: TestHost
let window: HostWindow
beforeAll(async () => {
  test = await startHost()
})
afterAll(() => test.close())
beforeEach(() => {
  window = test.host.windows.create({ width: 700, height: 600, bridge: false })
  return async () => {
    const closed = new Promise<void>((resolve) => window.onClosed(resolve))
    window.close()
    await closed
  }
})

it('prints a document unseen, then shows the result and takes its keys and links', async () => {
  const exportPdf = vi.fn()
  const opened: string[] = []
  window.onShortcut(['s', 'p'], exportPdf)
  window.onOpenRequest((url) => opened.push(url))

  await window.loadDocument(
    `<style>
       @page { size: 400px 300px; margin: 0 }
       a { display: block; height: 300px }
     </style>
     <a href="https://example.com/report">Report</a>
     <script>onload = () => { document.title = 'Ready to print' }</script>`,
  )
  expect(await window.documentTitle(LIMIT_MS)).toBe('Ready to print')
  const bytes = await window.printToPdf()
  const [pageSize] = /MediaBox \[0 0 300 22[45]/.exec(Buffer.from(bytes).toString('latin1')) ?? []
  expect(pageSize).toBeDefined()

  const pdf = join(test.directory, 'report.pdf')
  await writeFile(pdf, bytes)
  window.setTitle('Report — Preview')
  window.showPdf(pdf)
  await pdfShown(join(test.directory, 'browser'))
  await test.drive('Report — Preview', async (page) => {
    expect(page.url()).toMatch(/report\.pdf$/)
    await eventually(async () => {
      await page.keyboard.press('Control+s')
      expect(exportPdf).toHaveBeenCalled()
    })
    await eventually(async () => {
      await page.mouse.click(350, 300)
      expect(opened).toContain('https://example.com/report')
    })
    expect(page.url()).toMatch(/report\.pdf$/)
  })
})

it('lets a printed document read no file, reach no neighbour and go nowhere else', async () => {
  const requests: unknown[] = []
  const neighbour = createServer((request, response) => {
    requests.push(request.url)
    response.end()
  }).listen(0, '127.0.0.1')
  await once(neighbour, 'listening')
  const address = `http://127.0.0.1:${(neighbour.address() as AddressInfo).port}`
  const secret = join(test.directory, 'secret.svg')
  await writeFile(secret, '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  const file = pathToFileURL(secret).href

  await window.loadDocument(`<script type="module">
    const tried = (attempt) => attempt.then(() => 'reached', () => 'refused')
    const shown = (src) => new Promise((resolve, reject) => {
      Object.assign(new Image(), { src, onload: resolve, onerror: reject })
    })
    const results = await Promise.all([
      tried(fetch('${file}')),
      tried(shown('${file}')),
      tried(fetch('${address}/fetched', { mode: 'no-cors' })),
      tried(shown('${address}/shown')),
    ])
    location.href = '${address}/left'
    setTimeout(() => { document.title = [...results, origin] }, 100)
  </script>`)
  expect(await window.documentTitle(LIMIT_MS)).toBe('refused,refused,refused,refused,null')
  expect(requests).toEqual([])
  neighbour.close()
})

it('never hears what a printed document sends with its requests', async () => {
  const concat = vi.spyOn(Buffer, 'concat')
  await window.loadDocument(`<script>
    const image = new Image()
    image.onload = image.onerror = () => { document.title = 'Asked' }
    image.src = 'http://pictures.localhost:9/?' + 'x'.repeat(1.9e6)
  </script>`)
  expect(await window.documentTitle(LIMIT_MS)).toBe('Asked')
  const longest = Math.max(...concat.mock.results.map(({ value }) => value.length))
  expect(longest).toBeLessThan(1e6)
})

it('waits for a document as long as the machine holds it up, and no longer', async () => {
  const held = test.host.windows.create({ width: 700, height: 600, bridge: false })
  await held.loadDocument(`<script>setTimeout(() => { document.title = 'Laid out' }, 500)</script>`)
  const title = held.documentTitle(1000)
  const browsers = await processesWith(test.directory, '--headless')
  spawnSync('kill', ['-STOP', ...browsers])
  await sleep(1500)
  spawnSync('kill', ['-CONT', ...browsers])
  expect(await title).toBe('Laid out')
  held.close()

  await window.loadDocument('<h1>Never laid out</h1>')
  await expect(window.documentTitle(500)).rejects.toThrow('no title')
})

it('closes without ever having been shown', async () => {
  await window.loadDocument('<h1>Report</h1>')
  const another = test.host.windows.create({ width: 700, height: 600, bridge: false })
  another.close()
  expect(another.isDestroyed).toBe(true)
})
