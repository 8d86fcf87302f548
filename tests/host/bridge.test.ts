import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import WebSocket from 'ws'
import type { HostWindow } from '@loomwell/desktop-host'
import { eventually } from '../support/eventually'
import { PAGE_ORIGIN, startHost, type TestHost } from './support'

let test: TestHost
let window: HostWindow
beforeAll(async () => {
  test = await startHost()
  test.host.bridge.handle('echo', (_caller, ...args) => args)
  test.host.bridge.handle('refuse', () => {
    throw new TypeError('Only the main window may do that.')
  })
  test.host.bridge.handle('length', (_caller, bytes) => (bytes as Uint8Array).length)
})
afterAll(() => test.close())
beforeEach(async () => {
  window = await test.openWindow()
})
afterEach(() => window.close())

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

/** Resolves with the status that the server refuses with, or with "open". */
const knock = (address: string, origin: string) =>
  new Promise<number | string>((resolve) => {
    const socket = new WebSocket(address, { origin })
    socket.on('unexpected-response', (_request, response) => resolve(response.statusCode ?? 0))
    socket.on('open', () => {
      resolve('open')
      socket.close()
    })
  })

it('opens only to the secret of a window, and only to a page of the program', async () => {
  const address = String(await test.run(window, 'bridgeAddress'))
  const wrongSecret = address.replace(/\w$/, (last) => (last === '0' ? '1' : '0'))
  expect(await knock(wrongSecret, PAGE_ORIGIN)).toBe(403)
  expect(await knock(address, 'http://evil.example')).toBe(403)
  expect(await knock(address, 'null')).toBe(403)
  expect(await knock(address, PAGE_ORIGIN)).toBe('open')
})

it('bears callers that hang up before they are refused', async () => {
  const { port, host } = new URL(String(await test.run(window, 'bridgeAddress')))
  for (let call = 0; call < 20; call++) {
    const socket = connect(Number(port), '127.0.0.1')
    await once(socket, 'connect')
    socket.write(
      `GET / HTTP/1.1\r\nHost: ${host}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`,
    )
    socket.resetAndDestroy()
  }
  expect(await test.run(window, 'document.title')).toBe('A page of the program')
})

it('cannot be reached from a sandboxed frame', async () => {
  const address = String(await test.run(window, 'bridgeAddress'))
  const script = `
    const reached = new Promise((resolve) => {
      const socket = new WebSocket('${address}')
      socket.onopen = () => resolve(true)
      socket.onerror = () => resolve(false)
    })
    const sees = (read) => { try { return read() !== undefined } catch { return false } }
    reached.then((hasReached) => parent.postMessage([
      hasReached, sees(() => window.host), sees(() => parent.host), sees(() => desktopHostConnection),
    ], '*'))`
  const seen = await test.run(
    window,
    `new Promise((resolve) => {
      onmessage = ({ data }) => resolve(data)
      const frame = document.createElement('iframe')
      frame.sandbox = 'allow-scripts'
      frame.srcdoc = ${JSON.stringify(`<script>${script}</script>`)}
      document.body.append(frame)
    })`,
  )
  expect(seen).toEqual([false, false, false, false])
})
