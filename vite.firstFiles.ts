import { build, type Plugin, type Rolldown, type UserConfig } from 'vite'
import { SIGNED_IN_NOTE } from './src/renderer/src/app/signedInNote.ts'

/** What people see first: three pages, and the workspace in one of them. Each is known by what it begins with. */
const FIRST_SCREENS = {
  pill: /pill\.html$/,
  meetingBar: /meetingBar\.html$/,
  index: /index\.html$/,
  workspace: /\/(app\/SignedInWorkspace|features\/chat\/page\/Chat)\.tsx$/,
}

/** The built scripts that a screen waits for. */
function scriptsOf(screen: RegExp, bundle: Rolldown.OutputBundle): Set<Rolldown.OutputChunk> {
  const scripts = Object.values(bundle).filter((file) => file.type === 'chunk')
  const needed = new Set(
    scripts.filter(({ moduleIds, facadeModuleId }) =>
      [...moduleIds, facadeModuleId ?? ''].some((id) => screen.test(id)),
    ),
  )
  for (const { imports } of needed) {
    for (const name of imports) if (bundle[name]?.type === 'chunk') needed.add(bundle[name])
  }
  return needed
}

/** In the order in which they run. */
function withImports(
  ids: readonly string[],
  importsOf: (id: string) => readonly string[],
  found = new Set<string>(),
): string[] {
  return ids.flatMap((id) => {
    if (found.has(id)) return []
    found.add(id)
    return [...withImports(importsOf(id), importsOf, found), id]
  })
}

/**
 * Tells for each module of a first screen which file it belongs into. A build by itself makes a file for each
 * combination of pages that share a module: the workspace had more than a hundred, and asking for them took longer
 * than reading them. What a screen really needs shows only in what was built, so this builds the pages once.
 */
export async function findFirstFiles(pages: UserConfig): Promise<Map<string, string>> {
  const files = new Map<string, string>()
  const look: Plugin = {
    name: 'first-files',
    /**
     * Leaves out what comes after the first screens, which is most of the program. What one of their modules imports
     * for a later page alone then gets a file of its own, so such a part belongs into another module.
     */
    async resolveDynamicImport(name, importer) {
      const found = typeof name === 'string' ? await this.resolve(name, importer) : null
      const isFirst = found && Object.values(FIRST_SCREENS).some((screen) => screen.test(found.id))
      return isFirst ? found : false
    },
    generateBundle(_options, bundle) {
      for (const [name, screen] of Object.entries(FIRST_SCREENS)) {
        for (const id of [...scriptsOf(screen, bundle)].flatMap(({ moduleIds }) => moduleIds)) {
          const others = files.get(id)
          // The workspace comes after the page that it opens in.
          if (name === 'workspace' && others?.includes('index')) continue
          files.set(id, others ? `${others}-${name}` : name)
        }
      }
      // A browser reads several files at once, but each from its beginning to its end: the largest would come last.
      const screens = [...files.keys()].filter((id) => FIRST_SCREENS.workspace.test(id))
      const workspace = withImports(
        screens,
        (id) => this.getModuleInfo(id)?.importedIds ?? [],
      ).filter((id) => files.get(id) === 'workspace')
      const sizeOf = (id: string) => this.getModuleInfo(id)?.code?.length ?? 0
      const whole = workspace.reduce((sum, id) => sum + sizeOf(id), 0)
      let size = 0
      for (const id of workspace) {
        size += sizeOf(id)
        if (size < whole / 2) files.set(id, 'workspaceBase')
      }
    },
  }
  await build({
    ...pages,
    configFile: false,
    logLevel: 'silent',
    plugins: [look],
    build: { ...pages.build, write: false, minify: false },
  })
  return files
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
export const workspaceAhead = (): Plugin => ({
  name: 'workspace-ahead',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle = {} }) {
      if (path !== '/index.html') return html
      const files = [...scriptsOf(FIRST_SCREENS.workspace, bundle)].flatMap(
        ({ fileName, viteMetadata }) => [fileName, ...(viteMetadata?.importedCss ?? [])],
      )
      const script = askForFiles(files.filter((file) => !html.includes(file)))
      // Above the stylesheets, for which it would wait.
      return html.replace(
        '<script type="module"',
        (next) => `<script>${script}</script>\n    ${next}`,
      )
    },
  },
})
