import { isRecord } from '@shared/json/records'

const WEB_ADDRESS = /^\s*https?:/i

/** A web search may answer with redirects relative to its own site; the site itself doesn't matter. */
const SEARCH_SITE = 'https://search.invalid'
/** What an address has about it: most texts of a citation have not, and are not parsed. */
const HINT = /^\s*https?:|\bl\//i
const REDIRECT_TARGETS = ['uddg', 'rut', 'url']

export const isExternalHttpUrl = (text: string): boolean =>
  WEB_ADDRESS.test(text) && URL.canParse(text)

/** Where a redirect of the web search leads. */
export function decodeSearchResultUrl(text: string): string | undefined {
  const link = text.trim()
  if (!URL.canParse(link, SEARCH_SITE)) return undefined
  const url = new URL(link, SEARCH_SITE)
  if (!url.pathname.startsWith('/l/')) return undefined
  return REDIRECT_TARGETS.map((name) => url.searchParams.get(name) ?? '').find(isExternalHttpUrl)
}

function normalizeExternalUrl(text: string): string | undefined {
  if (!HINT.test(text)) return undefined
  return isExternalHttpUrl(text) ? text : decodeSearchResultUrl(text)
}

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
