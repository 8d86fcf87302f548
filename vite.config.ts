import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export const alias = {
  '@shared': at('src/shared'),
  '@main': at('src/main'),
  '@renderer': at('src/renderer/src'),
}

/** Set for a release; other builds belong to the stable channel and call themselves development. */
export const define = {
  __RELEASE_CHANNEL__: JSON.stringify(process.env.LOOMWELL_RELEASE_CHANNEL ?? ''),
}

/** The user interface: the same files serve the program's windows and the web page of a deployment. */
export default defineConfig({
  root: at('src/renderer'),
  plugins: [react()],
  resolve: { alias },
  define,
  build: {
    outDir: at('dist/renderer'),
    emptyOutDir: true,
    target: 'es2023',
    // The program's windows admit fonts and images from files only.
    assetsInlineLimit: 0,
    // Browsers that know light-dark() and nesting: rewriting them would fix the theme at the root.
    cssTarget: ['chrome123', 'firefox120', 'safari17.5'],
    chunkSizeWarningLimit: 2000,
  },
})
