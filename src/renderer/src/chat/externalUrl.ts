import { isRecord } from '@shared/json/records'

/** A web search may answer with redirects relative to its own site; the site itself doesn't matter. */
const SEARCH_SITE = 'https://search.invalid'
const REDIRECT_TARGETS = ['uddg', 'rut', 'url']

const parseUrl = (text: string, base?: string): URL | undefined =>
  URL.canParse(text, base) ? new URL(text, base) : undefined

export function isExternalHttpUrl(text: string): boolean {
  const url = text.includes(':') ? parseUrl(text) : undefined
  return (url?.protocol === 'http:' || url?.protocol === 'https:') && url.hostname !== ''
}

/** Where a redirect of the web search leads. */
export function decodeSearchResultUrl(text: string): string | undefined {
  const link = text.trim()
  const url = link.includes('?') ? parseUrl(link, SEARCH_SITE) : undefined
  if (!url?.pathname.startsWith('/l/')) return undefined
  return REDIRECT_TARGETS.map((name) => url.searchParams.get(name) ?? '').find(isExternalHttpUrl)
}

const normalizeExternalUrl = (text: string): string | undefined =>
  isExternalHttpUrl(text) ? text : decodeSearchResultUrl(text)

/** The first address found anywhere inside a value. */
export function findExternalUrl(value: unknown): string | undefined {
  if (typeof value === 'string') return normalizeExternalUrl(value)
  if (!Array.isArray(value) && !isRecord(value)) return undefined
  for (const member of Object.values(value)) {
    const url = findExternalUrl(member)
    if (url) return url
  }
  return undefined
}
