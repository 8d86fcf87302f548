/// <reference types="vite/types/importMeta.d.ts" />
import type { World } from '../world.ts'
import { headerOf } from './header.ts'

/**
 * Vite replaces this call when it builds, so the pattern has to be a literal. The keys are paths
 * that begin with "./blueprints/".
 */
const texts = import.meta.glob<string>('./blueprints/**/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * Inlined pictures arrive as data URLs; what follows the comma is the base64 that is decoded
 * below.
 */
const pictures = import.meta.glob<string>('./blueprints/**/*.png', {
  query: '?inline',
  import: 'default',
  eager: true,
})

/** The packages of the repository, and the key by which the deployment reaches them. */
export function seedBlueprints({ data }: World) {
  Object.assign(data.blueprints.app, { installed: true, enabled: true, key: 'lwbp-northlight' })
  // Sorted by path, so that texts and pictures of a folder mix.
  const files = [
    ...Object.entries(texts).map(([path, text]) => ({
      path,
      bytes: new Uint8Array(Buffer.from(text)),
      content_type: 'text/markdown',
    })),
    ...Object.entries(pictures).map(([path, url]) => ({
      path,
      bytes: new Uint8Array(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')),
      content_type: 'image/png',
    })),
  ].sort((one, other) => (one.path < other.path ? -1 : 1))

  for (const [path, text] of Object.entries(texts)) {
    // Matches a README directly inside a package's folder: "./blueprints/hiring/README.md" gives
    // "hiring". Deeper ones are ordinary files of their package.
    const [, slug] = /^\.\/blueprints\/([^/]+)\/README\.md$/.exec(path) ?? []
    if (!slug) continue
    const { header, text: readme } = headerOf(text)
    const { category = '', description = '', title = slug } = header
    // Keeps the slash at its end, so "hiring/" does not also collect files from "hiring-plan/".
    // Its length is what gets cut from the paths.
    const folder = path.replace('README.md', '')
    data.blueprints.blueprints.push({
      slug,
      title,
      description,
      category: { slug: category.toLowerCase(), name: category },
      readme,
      edition: 1,
      files: files
        .filter((file) => file.path.startsWith(folder) && file.path !== path)
        .map((file) => ({ ...file, path: file.path.slice(folder.length) })),
    })
  }
}
