import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { alias, define } from './vite.config.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The bridge script that runs before the page in every window: one plain script without imports. */
export default defineConfig({
  resolve: { alias },
  define,
  build: {
    outDir: at('dist/preload'),
    emptyOutDir: true,
    target: 'es2023',
    lib: {
      entry: at('src/preload/index.ts'),
      formats: ['iife'],
      name: 'preload',
      fileName: () => 'bridge.js',
    },
  },
})
