import { parse } from 'parse5'
import { findElement, isLiveRoot } from './readPage.ts'

/** Adds markup at the end of the part that people edit, or else of the page; all else stays as it is stored. */
export function appendToPage(page: string, markup: string): string {
  const parsed = parse(page, { sourceCodeLocationInfo: true })
  const root = findElement(parsed, isLiveRoot)
  const body = findElement(parsed, ({ tagName }) => tagName === 'body')
  const target = root?.tagName === 'html' ? body : (root ?? body)
  const { startOffset = -1, endOffset = -1, endTag } = target?.sourceCodeLocation ?? {}
  const end = endTag?.startOffset ?? (startOffset < 0 ? page.length : endOffset)
  return page.slice(0, end) + markup + page.slice(end)
}
