import { fileURLToPath } from 'node:url'
import { findBrowser } from '@loomwell/desktop-host'
import react from '@vitejs/plugin-react'
import { type Browser, chromium } from 'playwright-core'
import { build } from 'vite'
import { alias } from '../../vite.config'

export const openBrowser = (): Promise<Browser> =>
  chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })

/** A page of its own for a measure, as one script that brings its styles along. */
export async function buildPageScript(page: string): Promise<string> {
  // What runs the measures has set it for itself.
  process.env.NODE_ENV = 'production'
  const result = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    resolve: { alias },
    build: {
      write: false,
      target: 'es2023',
      rolldownOptions: {
        input: fileURLToPath(new URL(page, import.meta.url)),
        output: { format: 'iife' },
      },
    },
  })
  return (Array.isArray(result) ? result : [result])
    .flatMap((built) => ('output' in built ? built.output : []))
    .map((file) => (file.type === 'chunk' ? file.code : ''))
    .join('\n')
}
