import type { Root } from 'hast'
import type { Nodes } from 'mdast'
import { raw } from 'hast-util-raw'
import { sanitize } from 'hast-util-sanitize'
import { fromMarkdown } from 'mdast-util-from-markdown'
import { gfmFromMarkdown } from 'mdast-util-gfm'
import { toHast } from 'mdast-util-to-hast'
import { gfm } from 'micromark-extension-gfm'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { joinAnnotatedLinks } from './dialect/citationAnnotations'
import { keepAsWritten } from './dialect/codeAsWritten'
import { convertDashes } from './dialect/emDash'
import { linkTokens } from './dialect/inlineSyntax'
import { withUnknownTagsAsText } from './dialect/knownTags'
import { toElements } from './elements'
import { insertFigures } from './figures/insertFigures'
import { grow, startGrowing } from './growing'
import { MarkdownBlocks } from './MarkdownBlocks'
import { LOOMWELL_CHAT_SANITIZE_SCHEMA } from './sanitizeSchemas'
import { randomMarkdown } from './testing/randomMarkdown'
import { heldLines, newReader, readLine } from './text/textReader'

/** That parser takes any tag for HTML. */
function showUnknownTags(node: Nodes) {
  if (node.type === 'html' && withUnknownTagsAsText(node.value) !== node.value)
    Object.assign(node, { type: 'text' })
  if ('children' in node) node.children.forEach(showUnknownTags)
}

/** The steps one after the other on the whole text, read by the editor's parser. */
function drawPlainly(text: string): string {
  const reader = newReader({})
  const body: string[] = []
  for (const line of text.split('\n')) readLine(reader, line, body)
  const tree = fromMarkdown([...body, ...heldLines(reader)].join('\n'), {
    extensions: [gfm()],
    mdastExtensions: [gfmFromMarkdown()],
  })
  showUnknownTags(tree)
  keepAsWritten(tree)
  joinAnnotatedLinks(tree)
  linkTokens(tree)
  convertDashes(tree)
  const html = sanitize(
    raw(toHast(tree, { allowDangerousHtml: true })),
    LOOMWELL_CHAT_SANITIZE_SCHEMA,
  )
  insertFigures(html)
  const root: Root = html.type === 'root' ? html : { type: 'root', children: [] }
  return tidy(renderToStaticMarkup(toElements(root)))
}

const drawInBlocks = (text: string): string =>
  tidy(renderToStaticMarkup(<MarkdownBlocks text={grow(startGrowing(), text, true)} chatBlocks />))

const BLOCK_TAG =
  / ?(<\/?(?:div|p|ul|ol|li|blockquote|pre|h\d|hr|table|thead|tbody|tr|td|th|details|summary|section)\b[^>]*>) ?/g

/** Blanks between blocks say nothing. */
const tidy = (html: string): string => html.replace(/\s+/g, ' ').replace(BLOCK_TAG, '$1').trim()

it('draws whole texts as the plain steps would', () => {
  const random = randomMarkdown(7, { isWellFormed: true })
  for (let i = 0; i < 50; i++) {
    const text = random.text()
    expect(drawInBlocks(text), JSON.stringify(text)).toBe(drawPlainly(text))
  }
})
