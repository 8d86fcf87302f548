/*
 * Turns an answer with citation markers into Markdown for use elsewhere. Code and existing links
 * are first blanked in a copy of equal length, so markers are searched there while the text itself
 * is cut at the same indexes. Each marker gives way to titled links or a fixed notice. A last pass
 * over the joined result drops those titles and writes links to documents as wiki links.
 */
import { wikiLinkUrl, LOOMWELL_WIKI_PREFIX } from '../dialect/links'
import { ANNOTATED_LINK, CITATION_MARKER, isEscaped } from './citationMarks'
import type { CitationSource } from './citationSource'
import { isSafeCitationUrl } from './citationUrl'
import { maskMarkdownCode } from './markdownCode'

const UNAVAILABLE = 'Reference unavailable'
const LINK_OR_IMAGE = /!?\[[^\]]*\]\([^)]*\)/g
const CONTROL = /\p{Cc}/u

/** A citation as a Markdown link that also means something outside Loomwell. */
export function portableLink(referenceId: string, source: CitationSource | undefined): string {
  const title = source?.title || 'Source'
  // Without a source, or with a control character such as a line feed in the title, there is no
  // target and the notice takes the link's place.
  const target = source && !CONTROL.test(title) && portableTarget(source)
  if (!target) return UNAVAILABLE
  return `[${title.replace(/[\\[\]]/g, '\\$&')}](${target} "loomwell:cite:v1:${referenceId}")`
}

function portableTarget({
  kind,
  path,
  absolutePath,
  url = '',
}: CitationSource): string | undefined {
  if (kind === 'loomwell_document' && path) {
    const target = absolutePath ?? path
    // Brackets and bars are refused because plainLink later writes the decoded path raw, within
    // double brackets and before a bar.
    if (/[[\]|]/.test(target) || CONTROL.test(target)) return undefined
    return wikiLinkUrl(`/${target.replace(/^\/+/, '')}`)
  }
  return isSafeCitationUrl(url) && !/[\s<>\\]/.test(url) && !CONTROL.test(url)
    ? `<${url}>`
    : undefined
}

/** Makes plain links of those that cite a record, also where a title has code in it. */
function withoutAnnotations(text: string): string {
  const mask = maskMarkdownCode(text)
  // The match runs on the text, since code in a title is blank in the mask. The mask only tells
  // whether the link's first bracket lies within code.
  return text.replace(
    ANNOTATED_LINK,
    (link: string, label: string, target: string, _, at: number) => {
      if (mask.charAt(at) !== '[' || isEscaped(text, at)) return link
      const plain = plainLink(label, target)
      // In the row of a table, a bar would end the cell.
      const isInTable = /^\s*\|/.test(text.slice(text.lastIndexOf('\n', at) + 1))
      return isInTable ? plain.replace(/(?<!\\)\|/g, '\\|') : plain
    },
  )
}

function plainLink(label: string, target: string): string {
  const link = `[${label}](${target})`
  if (!target.startsWith(LOOMWELL_WIKI_PREFIX)) return link
  try {
    const path = decodeURIComponent(target.slice(LOOMWELL_WIKI_PREFIX.length))
    return `[[${path}|${label.replace(/\\([[\]])/g, '$1')}]]`
  } catch {
    // A malformed escape such as %zz makes decodeURIComponent throw; the link then stays an
    // ordinary one.
    return link
  }
}

/** An answer for use elsewhere: its citations become links. */
export function copyableChatText(text: string, citations: readonly CitationSource[] = []): string {
  const sources = new Map(citations.map((source) => [source.referenceId, source]))
  const prose = maskMarkdownCode(text).replace(LINK_OR_IMAGE, (link) => ' '.repeat(link.length))
  let copy = ''
  let end = 0
  for (const { 0: marker, 1: ids = '', index } of prose.matchAll(CITATION_MARKER)) {
    if (isEscaped(text, index)) continue
    // The ids "a,b,a" give two links, in the order of their first appearance.
    const links = Array.from(new Set(ids.split(','))).map((id) => portableLink(id, sources.get(id)))
    copy += text.slice(end, index) + links.join(' ')
    end = index + marker.length
  }
  return withoutAnnotations(copy + text.slice(end))
}
