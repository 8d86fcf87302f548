import { readFile } from 'node:fs/promises'
import { extname, join, normalize } from 'node:path'
import { lookup } from 'mrmime'
import type { PageSource } from '../host'

export interface PageAnswer {
  status: number
  headers: Record<string, string>
  body: Uint8Array
}

/** Built files carry a digest in their names, so a name never changes its content. */
const HAS_DIGEST = /-[\w-]{8,}\.\w+$/

const NOT_FOUND: PageAnswer = { status: 404, headers: {}, body: new Uint8Array() }

/**
 * Answers a request for the program's own origin from the folder of built pages. A path that names
 * no file is a place within the page, so it gets the page itself.
 */
export async function answerFromFolder(source: PageSource, url: URL): Promise<PageAnswer> {
  const path = safePath(url.pathname)
  if (path === null) return NOT_FOUND
  const isPlace = extname(path) === ''
  const file = isPlace ? 'index.html' : path
  try {
    const body = await readFile(join(source.directory, file))
    const type = lookup(file) ?? 'application/octet-stream'
    return {
      status: 200,
      headers: {
        'Content-Type': type.startsWith('text/') ? `${type};charset=utf-8` : type,
        'Cache-Control': HAS_DIGEST.test(file) ? 'max-age=31536000, immutable' : 'no-cache',
        'X-Content-Type-Options': 'nosniff',
        ...(extname(file) === '.html' && {
          'Content-Security-Policy': source.contentSecurityPolicy,
        }),
      },
      body,
    }
  } catch {
    return NOT_FOUND
  }
}

/** The path below the folder, or null when it points out of it. */
function safePath(pathname: string): string | null {
  try {
    const path = normalize(decodeURIComponent(pathname))
    return path.includes('\0') || path.split(/[\\/]/).includes('..') ? null : path
  } catch {
    return null
  }
}
