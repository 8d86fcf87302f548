import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { HostWindow } from '@loomwell/desktop-host'
import { eventually } from '../support/eventually'
import { startHost, type TestHost } from './support'

let test: TestHost
let window: HostWindow
beforeAll(async () => {
  test = await startHost()
  window = await test.openWindow()
  test.host.bridge.handle('echo', (_caller, ...args) => args)
  test.host.bridge.handle('refuse', () => {
    throw new TypeError('Only the main window may do that.')
  })
  test.host.bridge.handle('length', (_caller, bytes) => (bytes as Uint8Array).length)
})
afterAll(() => test.close())
beforeEach(() => window.loadPage())

it('carries records, lists, texts, numbers, flags, null and bytes both ways', async () => {
  const sent = await test.run(
    window,
    `host.request('echo', 'ä', 1.5, true, null, { list: [{ a: 1 }], absent: undefined }, new Uint8Array([1, 2]))`,
  )
  expect(sent).toEqual(['ä', 1.5, true, null, { list: [{ a: 1 }] }, new Uint8Array([1, 2])])
})

it('fails a request with the message of its handler', async () => {
  await expect(test.run(window, `host.request('refuse')`)).rejects.toThrow(
    /^Error: Only the main window may do that\.$/,
  )
  await expect(test.run(window, `host.request('nobody')`)).rejects.toThrow(/Nothing answers/)
})

it('says which window asked', async () => {
  test.host.bridge.handle('who', (caller) => [caller.window?.id, caller.isTopFrame])
  expect(await test.run(window, `host.request('who')`)).toEqual([window.id, true])
})

it('carries 50 MB and keeps no copy', async () => {
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  collect()
  const before = process.memoryUsage().arrayBuffers
  expect(await test.run(window, `host.request('length', new Uint8Array(50e6))`)).toBe(50e6)
  await eventually(() => {
    collect()
    expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(10e6)
  })
})

it('reaches the page again after a reload, with what was sent meanwhile', async () => {
  const started = new Promise<void>((resolve) => window.onLoadStarted(resolve))
  await test.run(window, `void setTimeout(() => location.reload())`)
  await started
  window.send('hello', 'new page')
  expect(await test.run(window, 'heard')).toEqual([['new page']])
})

it('finds the path of a picked file and none for a file made in memory', async () => {
  const path = join(test.directory, 'Bericht März.txt')
  await writeFile(path, 'text')
  await test.run(window, `void (document.body.innerHTML = '<input type="file">')`)
  await test.drive(window, (page) => pickFile(page, path))
  expect(window.wasGivenFile(path)).toBe(false)
  expect(await test.run(window, `host.pathOfFile(document.querySelector('input').files[0])`)).toBe(
    path,
  )
  await expect(test.run(window, `host.pathOfFile(new File(['text'], 'a.txt'))`)).rejects.toThrow(
    /does not lie on the disk/,
  )
  expect(window.wasGivenFile(path)).toBe(true)
})

/** A page driven from afar gets copies of files; the browser's own command picks the file itself. */
async function pickFile(page: Page, path: string) {
  const devTools = await page.context().newCDPSession(page)
  const { root } = await devTools.send('DOM.getDocument')
  const { nodeId } = await devTools.send('DOM.querySelector', {
    nodeId: root.nodeId,
    selector: 'input',
  })
  await devTools.send('DOM.setFileInputFiles', { nodeId, files: [path] })
}

it('keeps the order of short and long messages, both ways', async () => {
  const sizes = [1e6, 1, 3e6, 2, 1e5, 3]
  const heard: unknown[] = []
  test.host.bridge.on('sized', (_caller, bytes) => heard.push((bytes as Uint8Array).length))
  await test.run(
    window,
    `void ${JSON.stringify(sizes)}.forEach((size) => host.note('sized', new Uint8Array(size)))`,
  )
  await eventually(() => expect(heard).toEqual(sizes))
  for (const size of sizes) window.send('hello', new Uint8Array(size))
  expect(await test.run(window, 'heard.map(([bytes]) => bytes.length)')).toEqual(sizes)
})

/** What a script would need to speak to the program itself. */
const GRAB = `(() => {
  let port = null
  addEventListener('#port', (event) => { port = event.relatedTarget }, true)
  dispatchEvent(new Event('#connect'))
  return [port !== null, typeof tell, typeof relay]
})()`

it('shows a script of the page no way to the program beside the published one', async () => {
  expect(await test.run(window, GRAB)).toEqual([false, 'undefined', 'undefined'])
})

it.each([
  ['a sandboxed frame', 'allow-scripts'],
  ['a frame of the same origin', 'allow-scripts allow-same-origin'],
])('gives %s no way to the program', async (_case, sandbox) => {
  const grabbed = await test.run(
    window,
    `new Promise((resolve) => {
      onmessage = ({ data }) => resolve(data)
      const frame = document.createElement('iframe')
      frame.sandbox = ${JSON.stringify(sandbox)}
      frame.srcdoc = ${JSON.stringify(`<script>parent.postMessage([...${GRAB}, typeof host], '*')</script>`)}
      document.body.append(frame)
    })`,
  )
  expect(grabbed).toEqual([false, 'undefined', 'undefined', 'undefined'])
})
