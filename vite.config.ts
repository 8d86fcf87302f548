import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, mergeConfig, type Plugin, type UserConfig } from 'vite'
import { findFirstFiles, workspaceAhead } from './vite.firstFiles.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export const alias = {
  '@shared': at('src/shared'),
  '@main': at('src/main'),
  '@renderer': at('src/renderer/src'),
  // Its package offers modules only, which cannot stand in the page of a frame.
  '@reveal': at('node_modules/reveal.js/dist'),
}

/** Set for a release; other builds belong to the stable channel and call themselves development. */
export const define = {
  __RELEASE_CHANNEL__: JSON.stringify(process.env.LOOMWELL_RELEASE_CHANNEL ?? ''),
  __RELEASE_SITE__: JSON.stringify(process.env.LOOMWELL_RELEASE_SITE ?? ''),
  __RELEASE_KEY__: JSON.stringify(process.env.LOOMWELL_RELEASE_PUBLIC_KEY ?? ''),
}

/** The first screen waits for its typeface, which the browser would ask for only once the scripts have run. */
const typefaceAhead = (): Plugin => ({
  name: 'typeface-ahead',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { path, bundle = {} }) {
      const file = Object.keys(bundle).find((name) => /inter-latin-wght-normal/.test(name))
      if (!file || path !== '/index.html') return []
      const attrs = { rel: 'preload', as: 'font', type: 'font/woff2', crossorigin: true }
      return [{ tag: 'link', attrs: { ...attrs, href: `/${file}` }, injectTo: 'head' }]
    },
  },
})

/** The user interface: the same files serve the program's windows and the web page of a deployment. */
const pages: UserConfig = {
  root: at('src/renderer'),
  plugins: [react(), typefaceAhead(), workspaceAhead()],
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
    // Without it the pages would share a script of their own just for old browsers.
    modulePreload: { polyfill: false },
    rollupOptions: {
      input: ['index', 'pill', 'meetingBar'].map((page) => at(`src/renderer/${page}.html`)),
      // A library speaks to a compiler that is not used here.
      checks: { moduleLevelDirective: false },
      // Reads the icons that are used, not two thousand more.
      experimental: { lazyBarrel: true },
    },
  },
}

export default defineConfig(async ({ command }) => {
  if (command === 'serve') return pages
  const files = await findFirstFiles(pages)
  const group = {
    name: (id: string) => files.get(id) ?? null,
    debugName: 'first files',
    includeDependenciesRecursively: false,
  }
  const output = { codeSplitting: { groups: [group] } }
  return mergeConfig(pages, { build: { rollupOptions: { output } } })
})
