/*
 * Chooses what is drawn for a link by its address and its node in the tree. Addresses with a
 * prefix of the dialect become wiki links, references or citations; after them come the marks of
 * footnotes, and what remains goes through `PlainLink`, where `safeHref` has the last word on the
 * address. `SurfaceContext` supplies the handlers and settings. A wiki link or citation that can't
 * act leaves its words behind.
 */
import type { Element } from 'hast'
import { useContext, type ComponentProps, type ReactNode } from 'react'
import { isPrivateRootWikiLinkTarget } from '@shared/knowledge/wikiLinks'
import { CitationMarker } from './citations/AuthoredSources'
import { isCited } from './citations/citationActions'
import { ReferenceUnavailable, StableCitationReference } from './citations/StableCitationReference'
import {
  LOOMWELL_CITATION_PREFIX,
  LOOMWELL_REFERENCE_PREFIX,
  LOOMWELL_WIKI_PREFIX,
  parseCitationIndexes,
  safeHref,
} from './dialect/links'
import { textOf } from './figures/build'
import { FootnoteCall, FootnoteReturn } from './FootnoteLinks'
import { ImagesBelowContext } from './images/ImagesBelow'
import { ImageLink } from './images/MarkdownImage'
import { SurfaceContext } from './surface'

type Props = ComponentProps<'a'> & { node?: Element }

/** Links of the dialect become what they stand for; all others lead out of the program. */
export function MarkdownLink({ href = '', children, node }: Props) {
  const { renderImageLinks } = useContext(SurfaceContext)
  const imagesBelow = useContext(ImagesBelowContext)
  if (href.startsWith(LOOMWELL_WIKI_PREFIX)) {
    return <WikiLink address={href.slice(LOOMWELL_WIKI_PREFIX.length)}>{children}</WikiLink>
  }
  if (href.startsWith(LOOMWELL_REFERENCE_PREFIX)) {
    return <References ids={href.slice(LOOMWELL_REFERENCE_PREFIX.length).split(',')} />
  }
  if (href.startsWith(LOOMWELL_CITATION_PREFIX)) {
    const indexes = parseCitationIndexes(decode(href.slice(LOOMWELL_CITATION_PREFIX.length)) ?? '')
    return <Citations indexes={indexes}>{children}</Citations>
  }
  // Footnote links are known by a property of the node, whose mere presence counts, whatever its
  // value. They have to be caught before `PlainLink`, which would give them an ordinary link.
  if (node?.properties['dataFootnoteRef'] !== undefined) {
    return <FootnoteCall label={textOf(node)} />
  }
  if (node?.properties['dataFootnoteBackref'] !== undefined) return <FootnoteReturn />
  const link = <PlainLink href={href}>{children}</PlainLink>
  if (!renderImageLinks || !href) return link
  // An image of the workspace has no address that a browser could open.
  if (node && imagesBelow.includes(node)) return safeHref(href) === '#' ? children : link
  return (
    <ImageLink href={href} text={node ? textOf(node) : ''}>
      {link}
    </ImageLink>
  )
}

/** The sources with these numbers. Numbers without any are no citation, but what they say. */
function Citations({ indexes, children }: { indexes: readonly number[]; children: ReactNode }) {
  const surface = useContext(SurfaceContext)
  // One number with a source is enough to draw markers for all of them. An empty list has none, so
  // the words stay.
  if (!indexes.some((index) => isCited(index, surface))) return children
  return indexes.map((index) => <CitationMarker key={index} index={index} />)
}

const decode = (text: string): string | null => {
  // `decodeURIComponent` throws on a broken escape, such as the lone percent sign in `100%`. Null
  // lets the callers go on without an exception during drawing.
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

/** Opens web pages and letters in their own programs, and nothing else. */
export function PlainLink({ href = '', children }: Pick<Props, 'href' | 'children'>) {
  const safe = safeHref(href)
  return (
    <a
      href={safe}
      rel="noreferrer"
      target="_blank"
      title={safe === '#' ? undefined : safe}
      // The browser would open the program once more.
      onClick={safe === '#' ? (event) => event.preventDefault() : undefined}
    >
      {children}
    </a>
  )
}

function WikiLink({ address, children }: { address: string; children: ReactNode }) {
  const { onWikiLinkClick, disablePrivateWikiLinkActions } = useContext(SurfaceContext)
  // Decoded before the check for private roots, so that `%7E/Notes` is judged as `~/Notes`, the
  // very target that the handler would get.
  const target = decode(address)
  const isClosed =
    target === null || (disablePrivateWikiLinkActions && isPrivateRootWikiLinkTarget(target))
  if (!onWikiLinkClick || isClosed) return children
  return (
    <button
      type="button"
      className="wiki-link"
      title={target}
      onClick={(event) => onWikiLinkClick(target, event)}
    >
      {children}
    </button>
  )
}

function References({ ids }: { ids: string[] }) {
  // A single malformed id makes the whole list unavailable. Where nothing follows the prefix,
  // `split` still gives one empty id, which fails the test too.
  return ids.every((id) => /^[A-Za-z0-9]{10}$/.test(id)) ? (
    <StableCitationReference referenceIds={ids} />
  ) : (
    <ReferenceUnavailable />
  )
}
