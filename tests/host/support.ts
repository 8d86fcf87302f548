import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createDesktopHost, type DesktopHost, type HostWindow } from '@loomwell/desktop-host'
import { build } from 'vite'
import { openDisplay } from '../support/display'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

async function buildBridgeScript(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      write: false,
      minify: false,
      lib: { entry: at('fixture/bridgeScript.js'), formats: ['iife'], name: 'bridge' },
    },
  })
  const [result] = Array.isArray(built) ? built : []
  const [chunk] = result?.output ?? []
  if (chunk?.type !== 'chunk') throw new Error('The bridge script was not built.')
  return chunk.code
}

export interface TestHost {
  host: DesktopHost
  /** A window with the fixture's page. */
  openWindow(path?: string): Promise<HostWindow>
  /** Runs an expression in the window's page and answers its value. */
  run(window: HostWindow, expression: string): Promise<unknown>
  close(): Promise<void>
}

/** The real host with a real browser, one for a whole test file. */
export async function startHost(): Promise<TestHost> {
  const display = await openDisplay()
  const directory = await mkdtemp(join(tmpdir(), 'host-'))
  let ended = () => {}
  const host = createDesktopHost({
    name: 'host-test',
    productName: 'Host test',
    version: '1.0.0',
    isPackaged: false,
    exit: () => ended(),
    browserArguments: ['--remote-debugging-port=0'],
  })
  host.app.setDataDirectory(directory)
  host.windows.servePages({
    directory: at('fixture/pages'),
    contentSecurityPolicy: "default-src 'self' 'unsafe-inline' 'unsafe-eval' blob:; connect-src *",
    bridgeScript: await buildBridgeScript(),
  })
  const running = new Map<number, (result: { value?: unknown; error?: string }) => void>()
  host.bridge.on('ran', (_caller, id, result) => running.get(Number(id))?.(result as object))
  return {
    host,
    async run(window, expression) {
      const id = running.size
      const result = await new Promise<{ value?: unknown; error?: string }>((resolve) => {
        running.set(id, resolve)
        window.send('run', id, expression)
      })
      if (result.error) throw new Error(result.error)
      return result.value
    },
    async openWindow(path) {
      const window = host.windows.create({ width: 800, height: 600 })
      await window.loadPage(path)
      return window
    },
    async close() {
      await new Promise<void>((resolve) => {
        ended = resolve
        host.app.quit()
      })
      display.close()
      await rm(directory, { recursive: true, force: true })
    },
  }
}
