import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { alias, define } from './vite.config.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The programs that Node.js runs: the main process and the sample deployment. */
export default defineConfig({
  resolve: { alias },
  define,
  ssr: { noExternal: true, external: ['@napi-rs/keyring', 'uiohook-napi'] },
  build: {
    ssr: true,
    outDir: at('dist/main'),
    emptyOutDir: true,
    target: 'node20',
    minify: false,
    rollupOptions: {
      input: {
        index: at('src/main/index.ts'),
        sample: at('packages/sample-deployment/src/serve.ts'),
      },
    },
  },
})
