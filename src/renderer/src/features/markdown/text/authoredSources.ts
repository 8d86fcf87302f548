import { normalizeWikiLinkMarkup } from '@shared/knowledge/wikiLinks'

/** A line of the list of sources that an author wrote below the text. */
export interface AuthoredSourceEntry {
  /** The number in its brackets, by which the text cites it. */
  index: number
  title: string
  /** A web or mail address, a wiki link with its brackets, or empty. */
  target: string
}

const ENTRY = /^\[(\d+)\]\s+(\S.*)$/
const TITLE_AND_TARGET = /^(.*?)\s*[—–:]\s+((?:https?:\/\/|mailto:|\[\[).*)$/
const RULE = /^(-{3,}|\*{3,}|_{3,})$/

/** The entries of the list; other lines continue the entry above them. */
export function parseSourceEntries(lines: readonly string[]): AuthoredSourceEntry[] {
  const entries: string[] = []
  for (const line of lines) {
    const text = line.trim()
    if (!text || RULE.test(text)) continue
    if (ENTRY.test(text)) entries.push(text)
    else if (entries.length > 0) entries.push(`${entries.pop()} ${text}`)
  }
  return entries.map((entry) => {
    const [, index, rest = ''] = ENTRY.exec(entry) ?? []
    const [, title = rest, target = ''] = TITLE_AND_TARGET.exec(rest) ?? []
    return {
      index: Number(index),
      title: title.trim(),
      target: normalizeWikiLinkMarkup(target.trim()),
    }
  })
}
