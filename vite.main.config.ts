import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'
import { alias, define } from './vite.config.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** Packages with files of their own, which cannot become part of ours. */
export const NATIVE = [
  '@echogarden/fvad-wasm',
  '@napi-rs/keyring',
  'koffi',
  'sherpa-onnx-node',
  'uiohook-napi',
]

/** The speech engine goes by the name under which the program looks for it. */
const speechLauncher: Plugin = {
  name: 'speech-launcher',
  generateBundle() {
    this.emitFile({
      type: 'asset',
      fileName: 'transcription-core',
      source: "import('./speechEngine.js')\n",
    })
  },
}

/** Node.js starts CommonJS modules some 10 ms sooner; without this file it would take them for the other kind. */
const commonModules: Plugin = {
  name: 'common-modules',
  generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'package.json', source: '{ "type": "commonjs" }\n' })
  },
}

/** Node.js loads its own parts where they are first used, so that the browser starts some 5 ms sooner. */
const partsWhenUsed: Plugin = {
  name: 'parts-when-used',
  renderChunk: (code, { name }) =>
    name === 'index'
      ? code
          .replace(/^let (node_\w+) = (require\("node:[^"]+"\));$/gm, 'const $1 = () => $2;')
          .replace(/\b(node_\w+)\./g, '$1().')
      : null,
}

/** For questions of the program. Desktops show it by this picture, too, while it runs from here. */
const icon: Plugin = {
  name: 'icon',
  generateBundle() {
    const file = at('src/renderer/src/kit/assets/loomwell-logo.png')
    this.emitFile({ type: 'asset', fileName: 'icon.png', source: readFileSync(file) })
  },
}

/** It has no place in what people install. */
const sample = { sample: at('packages/sample-deployment/src/serve.ts') }

/** The programs that Node.js runs: the main process, the speech engine and the sample deployment. */
export default defineConfig({
  plugins: [speechLauncher, commonModules, partsWhenUsed, icon],
  resolve: { alias },
  define,
  ssr: { noExternal: true, external: NATIVE },
  build: {
    ssr: true,
    outDir: at('dist/main'),
    emptyOutDir: true,
    target: 'node20',
    minify: false,
    rollupOptions: {
      output: {
        format: 'cjs',
        entryFileNames: '[name].js',
        chunkFileNames: 'assets/[name]-[hash].js',
      },
      input: {
        index: at('src/main/index.ts'),
        keyWorker: at('src/main/speech/dictation/keys/keyWorker.ts'),
        speechEngine: at('packages/speech-engine/src/main.ts'),
        recogniser: at('packages/speech-engine/src/recogniser/worker.ts'),
        ...(process.env.LOOMWELL_RELEASE_CHANNEL ? {} : sample),
      },
    },
  },
})
