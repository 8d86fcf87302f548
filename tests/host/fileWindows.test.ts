import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { eventually } from '../support/eventually'
import { startHost, type TestHost } from './support'

let test: TestHost
beforeAll(async () => {
  test = await startHost()
})
afterAll(() => test.close())

it('prints a page unseen, then shows the result and takes its keys', async () => {
  const html = join(test.directory, 'report.html')
  const pdf = join(test.directory, 'report.pdf')
  await writeFile(
    html,
    `<style>@page { size: 400px 300px; margin: 0 }</style><h1>Report</h1>
     <script>onload = () => { document.title = 'Ready to print' }</script>`,
  )
  const window = test.host.windows.create({ width: 700, height: 600, bridge: false })
  const titles: string[] = []
  const exportPdf = vi.fn()
  window.onTitleChanged((title) => titles.push(title))
  window.onShortcut(['s', 'p'], exportPdf)

  await window.loadFile(html)
  await eventually(() => expect(titles).toContain('Ready to print'))
  const bytes = await window.printToPdf()
  const [pageSize] = /MediaBox \[0 0 300 22[45]/.exec(Buffer.from(bytes).toString('latin1')) ?? []
  expect(pageSize).toBeDefined()

  await writeFile(pdf, bytes)
  await window.loadFile(pdf)
  window.setTitle('Report — Preview')
  window.show()
  await test.drive('Report — Preview', async (page) => {
    expect(page.url()).toMatch(/report\.pdf$/)
    await eventually(async () => {
      await page.keyboard.press('Control+s')
      expect(exportPdf).toHaveBeenCalled()
    })
  })
  const closed = new Promise<void>((resolve) => window.onClosed(resolve))
  window.close()
  await closed
})

it('closes without ever having been shown', async () => {
  const window = test.host.windows.create({ width: 700, height: 600, bridge: false })
  await expect(window.loadFile(join(test.directory, 'missing.html'))).rejects.toThrow(/NOT_FOUND/)
  window.close()
  expect(window.isDestroyed).toBe(true)
})
