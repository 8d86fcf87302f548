import type { MouseEvent } from 'react'
import { isPrivateRootWikiLinkTarget, parseWikiLinkContent } from '@shared/knowledge/wikiLinks'
import type { MarkdownSurface } from '../surface'
import type { CitationSource } from './citationSource'
import { isSafeCitationUrl } from './citationUrl'

/** What a citation does when it is chosen: it leads to a web page, or opens its source here. */
export interface CitationAction {
  href?: string
  onClick?: (event: MouseEvent) => void
}

type Surface = Pick<
  MarkdownSurface,
  'citations' | 'onCitationClick' | 'onWikiLinkClick' | 'disablePrivateWikiLinkActions'
>

const documentPath = ({ absolutePath, path }: CitationSource) => absolutePath || path

/** Whether a surface that other people see too keeps a path to itself. */
const isClosed = (path: string | undefined, { disablePrivateWikiLinkActions }: Surface) =>
  disablePrivateWikiLinkActions && path !== undefined && isPrivateRootWikiLinkTarget(path)

export const isSourceClosed = (source: CitationSource, surface: Surface): boolean =>
  isClosed(documentPath(source), surface)

/** The source that an author cites by its number. */
const citationSourceForIndex = (
  citations: readonly CitationSource[],
  index: number,
): CitationSource | undefined =>
  citations.find(({ citationIndex }) => citationIndex === index) ?? citations[index - 1]

/** Whether there is a source with this number. */
export const isCited = (
  index: number,
  { authoredSources, citations }: Pick<MarkdownSurface, 'authoredSources' | 'citations'>,
): boolean =>
  authoredSources.some((entry) => entry.index === index) ||
  citationSourceForIndex(citations, index) !== undefined

export function sourceAction(source: CitationSource, surface: Surface): CitationAction | undefined {
  const { onCitationClick, onWikiLinkClick } = surface
  if (source.url && isSafeCitationUrl(source.url)) return { href: source.url }
  if (isSourceClosed(source, surface)) return undefined
  if (onCitationClick) {
    return { onClick: (event) => onCitationClick(source.citationIndex, source, event) }
  }
  const path = documentPath(source)
  if (!onWikiLinkClick || !path) return undefined
  return { onClick: (event) => onWikiLinkClick(`/${path.replace(/^\/+/, '')}`, event) }
}

/** Where a wiki link with its brackets leads. */
export const wikiTarget = (text: string): string | undefined =>
  parseWikiLinkContent(/^\[\[(.*)\]\]$/s.exec(text)?.[1] ?? '')?.target

/** What an author's own source does; its target is an address, a wiki link, or neither. */
export function authoredSourceAction(
  index: number,
  target: string,
  surface: Surface,
): CitationAction | undefined {
  const { citations, onCitationClick, onWikiLinkClick } = surface
  const source = citationSourceForIndex(citations, index)
  const path = wikiTarget(target)
  if (!isClosed(path, surface)) {
    if (source && onCitationClick && !isSourceClosed(source, surface)) {
      return { onClick: (event) => onCitationClick(index, source, event) }
    }
    if (path && onWikiLinkClick) return { onClick: (event) => onWikiLinkClick(path, event) }
  }
  return isSafeCitationUrl(target) || /^mailto:/i.test(target) ? { href: target } : undefined
}
