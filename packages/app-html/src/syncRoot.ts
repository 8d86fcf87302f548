/** Marks the one element of a page that people edit in place; the rest stays as it is stored. */
export const SYNC_ROOT_ATTR = 'data-sync-root'
/** Names an element for good, so that the deployment finds it again when it joins two edits. */
export const DATA_ID_ATTR = 'data-id'

const OPENING_TAG = /<([a-z][a-z0-9]*)([^>]*)>/gi
const MARK = new RegExp(`\\b${SYNC_ROOT_ATTR}\\b`)

/**
 * Where the sync root begins and ends. The page is searched as text, never parsed, so that what is
 * written back is what was stored.
 */
function findSyncRoot(page: string): { start: number; end: number } | undefined {
  for (const { 1: name = '', 2: attributes = '', index } of page.matchAll(OPENING_TAG)) {
    if (MARK.test(attributes)) return findElement(page, index, name.toLowerCase())
  }
  return undefined
}

function findElement(page: string, start: number, name: string) {
  const closingTag = `</${name}>`
  const tags = new RegExp(`<${name}(?=[\\s>/])|${closingTag}`, 'gi')
  tags.lastIndex = start
  let depth = 0
  for (const { 0: tag, index } of page.matchAll(tags)) {
    if (!tag.startsWith('</')) depth += 1
    else if (tag === closingTag) {
      depth -= 1
      if (depth === 0) return { start, end: index + tag.length }
    }
  }
  return undefined
}

/** The sync root with its own tags, or undefined when the page has none that is complete. */
export function extractSyncRoot(page: string): string | undefined {
  const place = findSyncRoot(page)
  return place && page.slice(place.start, place.end)
}

/** The stored page with another sync root, or undefined when it has none to replace. */
export function buildUpdatedContent(storedPage: string, syncRoot: string): string | undefined {
  const place = findSyncRoot(storedPage)
  return place && storedPage.slice(0, place.start) + syncRoot + storedPage.slice(place.end)
}
