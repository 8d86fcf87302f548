import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { extname, join, normalize } from 'node:path'
import { lookup } from 'mrmime'
import type { PageSource } from '../host'

export interface PageAnswer {
  status: number
  headers: Record<string, string>
  body: Buffer
}

/** Built files carry a digest in their names, so a name never changes its content. */
const HAS_DIGEST = /-[\w-]{8,}\.\w+$/

const NOT_FOUND: PageAnswer = { status: 404, headers: {}, body: Buffer.alloc(0) }

/** Whether the address names a place within the program's page, and not a file. */
export const isPlace = ({ pathname }: URL): boolean => extname(pathname) === ''

/**
 * Answers a request for the program's own origin from the folder of built pages. A place within the page
 * gets the page itself. So does a document that is no file: the page may call a place "notes.md".
 */
export function answerFromFolder(source: PageSource, url: URL, isDocument: boolean): PageAnswer {
  const path = safePath(url.pathname)
  if (path === null) return NOT_FOUND
  const file = isPlace(url) ? null : readPage(source, path)
  return file ?? (isPlace(url) || isDocument ? readPage(source, 'index.html') : null) ?? NOT_FOUND
}

function readPage(source: PageSource, file: string): PageAnswer | null {
  try {
    // At once: a page waits for it, and what was just built or read lies in memory.
    const body = readFileSync(join(source.directory, file))
    const type = lookup(file) ?? 'application/octet-stream'
    return {
      status: 200,
      headers: {
        'Content-Type': type.startsWith('text/') ? `${type};charset=utf-8` : type,
        'Cache-Control': HAS_DIGEST.test(file) ? 'max-age=31536000, immutable' : 'no-cache',
        'X-Content-Type-Options': 'nosniff',
        ...(extname(file) === '.html' && {
          'Content-Security-Policy': admitOwnScripts(source.contentSecurityPolicy, String(body)),
        }),
      },
      body,
    }
  } catch {
    return null
  }
}

/** The scripts that stand in a built page may run, and none that gets into it later. */
function admitOwnScripts(policy: string, html: string): string {
  const digests = Array.from(html.matchAll(/<script>([^]*?)<\/script>/g), ([, script = '']) => {
    const digest = createHash('sha256').update(script).digest('base64')
    return ` 'sha256-${digest}'`
  })
  return policy.replace(/script-src [^;]*/, (sources) => sources + digests.join(''))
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
