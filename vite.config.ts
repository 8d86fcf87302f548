import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, type IndexHtmlTransformContext, type Plugin } from 'vite'
import { SIGNED_IN_NOTE } from './src/renderer/src/app/signedInNote.ts'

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
}

/**
 * The page brings its first stylesheet along: a window that waits for one flashes white, whatever its
 * theme. The link stays, switched off: what is loaded later asks for that stylesheet unless it sees one.
 */
const stylesInPage = (): Plugin => {
  /** Several pages may bring the same one along. */
  const taken = new Map<string, string>()
  return {
    name: 'styles-in-page',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (html, { path, bundle = {} }) =>
        html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, (link, file: string) => {
          const styles = bundle[file]
          if (styles?.type === 'asset') taken.set(file, String(styles.source))
          // What a smaller page brings along may be loaded later by the program's own.
          if (path === '/index.html') delete bundle[file]
          const source = taken.get(file)
          return source === undefined
            ? link
            : `<style>${source}</style>${link.replace('>', ' disabled>')}`
        }),
    },
  }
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

const WORKSPACE = /\/(app\/SignedInWorkspace|features\/chat\/page\/Chat)\.tsx$/

type Bundle = NonNullable<IndexHtmlTransformContext['bundle']>

/** The files that the workspace needs, without those that the page names already. */
function filesOfWorkspace(bundle: Bundle, html: string): string[] {
  const files = new Set<string>()
  const add = (name: string) => {
    const chunk = bundle[name]
    if (files.has(name) || html.includes(name) || chunk?.type !== 'chunk') return
    files.add(name)
    chunk.imports.forEach(add)
    chunk.viteMetadata?.importedCss.forEach((styles) => files.add(styles))
  }
  for (const chunk of Object.values(bundle)) {
    if (chunk.type === 'chunk' && WORKSPACE.test(chunk.facadeModuleId ?? '')) add(chunk.fileName)
  }
  return [...files]
}

/** Without storage there is no note, and the page loads as for anybody else. */
const askForFiles = (files: readonly string[]) => `try {
  if (localStorage.getItem('${SIGNED_IN_NOTE}'))
    for (const file of ${JSON.stringify(files)}) {
      const kind = file.endsWith('.css') ? { rel: 'preload', as: 'style' } : { rel: 'modulepreload' }
      const link = document.createElement('link')
      document.head.append(Object.assign(link, kind, { crossOrigin: '', href: '/' + file }))
    }
} catch {}`

/**
 * Whoever is signed in sees the workspace first. The browser would hear of its scripts only once those of the
 * sign-in screen have run, and of their parts after that: it gets them all at once.
 */
const workspaceAhead = (): Plugin => ({
  name: 'workspace-ahead',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle = {} }) {
      if (path !== '/index.html') return []
      const children = askForFiles(filesOfWorkspace(bundle, html))
      return [{ tag: 'script', children, injectTo: 'head' }]
    },
  },
})

/** The user interface: the same files serve the program's windows and the web page of a deployment. */
export default defineConfig({
  root: at('src/renderer'),
  plugins: [react(), stylesInPage(), typefaceAhead(), workspaceAhead()],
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
    },
  },
})
