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
  close(): Promise<void>
}

/** The real host with a real browser, one for a whole test file. */
export async function startHost(): Promise<TestHost> {
  const display = await openDisplay()
  const directory = await mkdtemp(join(tmpdir(), 'host-'))
  const host = createDesktopHost({
    name: 'host-test',
    productName: 'Host test',
    version: '1.0.0',
    isPackaged: false,
  })
  host.app.setDataDirectory(directory)
  host.windows.servePages({
    directory: at('fixture/pages'),
    contentSecurityPolicy: "default-src 'self' 'unsafe-inline' blob:; connect-src *",
    bridgeScript: await buildBridgeScript(),
  })
  return {
    host,
    async openWindow(path) {
      const window = host.windows.create({ width: 800, height: 600 })
      await window.loadPage(path)
      return window
    },
    async close() {
      display.close()
      await rm(directory, { recursive: true, force: true })
    },
  }
}
