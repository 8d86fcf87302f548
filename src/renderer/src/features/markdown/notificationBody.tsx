import { Fragment, type ReactNode } from 'react'
import { isPrivateRootWikiLinkTarget, parseWikiLinkContent } from '@shared/knowledge/wikiLinks'
import { convertDoubleDashToEmDash } from './dialect/emDash'
import type { WikiLinkClick } from './surface'

const MAX_BODY_CHARS = 2000

const FENCE = /^\s*(?:```|~~~)\s*[^`~\s]*$/
/** A rule, the line below a heading, or the one between the head and the rows of a table. */
const LINE_WITHOUT_WORDS = /^\s*(?:([-*_])(?:\s*\1){2,}|=+|(?=.*\|)(?=.*-)[\s:|-]+)$/
const HEADING = /^\s*#{1,6}\s+/
const QUOTE = /^(?:\s*>\s?)+/
const BULLET = /^(\s*)[*+]\s/

interface TextBlock {
  kind: 'text' | 'heading' | 'literal'
  text: string
}

function readBlocks(body: string): TextBlock[] {
  const blocks: TextBlock[] = []
  let isFenced = false
  for (const written of body.slice(0, MAX_BODY_CHARS).split(/\r\n|\r|\n/)) {
    const line = written.trimEnd()
    if (FENCE.test(line)) isFenced = !isFenced
    else if (isFenced) blocks.push({ kind: 'literal', text: line.trim() })
    else if (!LINE_WITHOUT_WORDS.test(line)) {
      const kind = HEADING.test(line) ? 'heading' : 'text'
      const text = line.replace(HEADING, '').replace(QUOTE, '').replace(BULLET, '$1- ')
      blocks.push({ kind, text })
    }
  }
  return blocks.filter(({ text }) => text.trim())
}

/** The Markdown text of a notification on a single line; null when it says nothing. */
export function renderNotificationBody(
  body: string | null | undefined,
  onWikiLinkClick?: WikiLinkClick,
): ReactNode {
  const blocks = readBlocks(body ?? '')
  if (blocks.length === 0) return null
  return blocks.map(({ kind, text }, at) => {
    const content = kind === 'literal' ? text : renderInline(text, onWikiLinkClick)
    return (
      <Fragment key={at}>
        {at > 0 && ' '}
        {kind === 'heading' ? <strong>{content}</strong> : content}
      </Fragment>
    )
  })
}

/** A wiki link, a link, code, bold and italic text. */
const INLINE =
  /\[\[([^[\]]+)\]\]|\[([^\]]+)\]\((?:[^\s()]|\([^\s()]*\))+\)|`([^`]+)`|\*\*([^*]+)\*\*|\*([^*\s][^*]*)\*/g

function renderInline(text: string, onWikiLinkClick?: WikiLinkClick): ReactNode[] {
  const nodes: ReactNode[] = []
  let end = 0
  for (const match of text.matchAll(INLINE)) {
    const [all, wikiLink, link, code, bold, italic] = match
    const inner = (content: string) => renderInline(content, onWikiLinkClick)
    nodes.push(convertDoubleDashToEmDash(text.slice(end, match.index)))
    end = match.index + all.length
    const key = match.index
    if (wikiLink) nodes.push(<WikiLinkText key={key} {...{ content: wikiLink, onWikiLinkClick }} />)
    // The notification itself is what people open.
    else if (link)
      nodes.push(
        <span key={key} className="link-text">
          {inner(link)}
        </span>,
      )
    else if (code) nodes.push(<code key={key}>{code}</code>)
    else if (bold) nodes.push(<strong key={key}>{inner(bold)}</strong>)
    else if (italic) nodes.push(<em key={key}>{inner(italic)}</em>)
  }
  return [...nodes, convertDoubleDashToEmDash(text.slice(end))]
}

interface WikiLinkTextProps {
  content: string
  onWikiLinkClick?: WikiLinkClick
}

function WikiLinkText({ content, onWikiLinkClick }: WikiLinkTextProps) {
  const link = parseWikiLinkContent(content)
  if (!link || !onWikiLinkClick || isPrivateRootWikiLinkTarget(link.target)) return link?.label
  return (
    <button
      type="button"
      className="wiki-link"
      title={link.target}
      onClick={(event) => {
        event.stopPropagation()
        onWikiLinkClick(link.target, event)
      }}
      onKeyDown={(event) => {
        // The card around it opens by these keys.
        if (event.key === 'Enter' || event.key === ' ') event.stopPropagation()
      }}
    >
      {link.label}
    </button>
  )
}
