import type { Element, ElementContent, Nodes as Html, Root as HtmlRoot } from 'hast'
import { sanitize, type Schema } from 'hast-util-sanitize'
import type { Paragraph, Root } from 'mdast'
import { toHast, type Handler, type Handlers } from 'mdast-util-to-hast'
import { uniqueId } from '@shared/ids/uniqueId'
import { type Definitions, NO_DEFINITIONS } from './definitions'
import { joinAnnotatedLinks } from './dialect/citationAnnotations'
import { keepAsWritten } from './dialect/codeAsWritten'
import { convertDashes } from './dialect/emDash'
import { linkTokens } from './dialect/inlineSyntax'
import { LOOMWELL_IMAGE_PREFIX } from './dialect/links'
import { insertFigures } from './figures/insertFigures'
import { markdownTree, setSpacing } from './markdownTree'
import { readHtml } from './readHtml'
import {
  CHAT_BLOCK_TAGS,
  LOOMWELL_CHAT_SANITIZE_SCHEMA,
  LOOMWELL_SANITIZE_SCHEMA,
} from './sanitizeSchemas'

export interface Drawing {
  definitions: Definitions
  /** Agents may put figures into what is drawn. */
  chatBlocks: boolean
  /** Collects the labels of definitions that were asked for. */
  asked?: Set<string>
  /** How far apart the items of a list stand, when only a part of it is drawn. */
  isLoose?: boolean
}

/** Draws one block of Markdown, through all steps in their order. */
export const drawBlock = (source: string, drawing: Drawing): HtmlRoot =>
  finish(unsafeTree(source, drawing), MAY_BE_HTML.test(source), drawing.chatBlocks)

const MAY_BE_HTML = /<[a-z/!?]/i

export function dialectTree(source: string, { definitions, asked, isLoose }: Drawing): Root {
  const tree = markdownTree(source, definitions, asked)
  if (isLoose !== undefined) setSpacing(tree, isLoose)
  keepAsWritten(tree)
  joinAnnotatedLinks(tree)
  linkTokens(tree)
  convertDashes(tree)
  return tree
}

/** Only the whole text knows the number of a footnote, so its place holds the label. */
const handlers: Handlers = {
  footnoteReference: (_, { identifier }: { identifier: string }) =>
    element('sup', {}, [
      element('a', { href: '#', dataFootnoteRef: true }, [{ type: 'text', value: identifier }]),
    ]),
  footnoteDefinition: () => undefined,
}

const element = (
  tagName: string,
  properties: Element['properties'],
  children: ElementContent[] = [],
): Element => ({ type: 'element', tagName, properties, children })

const asRoot = (tree: Html): HtmlRoot =>
  tree.type === 'root' ? tree : { type: 'root', children: tree.type === 'doctype' ? [] : [tree] }

function unsafeTree(source: string, drawing: Drawing): HtmlRoot {
  const tree = dialectTree(source, drawing)
  // The parser has resolved all definitions; given the tree itself, this would look through all of it for them.
  const root: Handler = (state) => state.wrap(state.all(tree))
  const options = { allowDangerousHtml: true, handlers: { ...handlers, root } }
  return asRoot(toHast({ type: 'root', children: [] }, options))
}

/** Reads the author's HTML, takes away what may not be, and puts the figures in. */
export function finish(tree: HtmlRoot, hasHtml: boolean, chatBlocks: boolean): HtmlRoot {
  const clean = asRoot(sanitize(hasHtml ? readHtml(tree) : tree, chatBlocks ? CHAT_PLACES : PLACES))
  if (hasHtml) linkTokensInCells(clean)
  if (hasHtml && chatBlocks) insertFigures(clean)
  keepSafeUrls(clean)
  return clean
}

/** The editor writes a table as HTML if Markdown cannot hold it: its wiki links and citations stay what they are. */
function linkTokensInCells(node: Html, isWithin = false): void {
  if (!('children' in node)) return
  const tag = node.type === 'element' ? node.tagName : ''
  if (/^(a|code|pre)$/.test(tag)) return
  const isInCell = isWithin || /^t[dh]$/.test(tag)
  const children: Html[] = node.children
  const linked = children.flatMap((child): Html[] => {
    linkTokensInCells(child, isInCell)
    if (!isInCell || child.type !== 'text' || !child.value.includes('[')) return [child]
    const words: Paragraph = { type: 'paragraph', children: [{ type: 'text', value: child.value }] }
    linkTokens(words)
    const drawn = toHast(words)
    return 'children' in drawn ? drawn.children : [child]
  })
  children.splice(0, children.length, ...linked)
}

const URL_ATTRIBUTES = ['href', 'src', 'cite', 'longDesc']

/** A URL without a scheme, or with one of those that open a page or a letter. */
function safeUrl(url: string): string {
  if (url.startsWith(LOOMWELL_IMAGE_PREFIX)) return url
  const scheme = /^([^/?#:]*):/.exec(url)?.[1]
  return scheme === undefined || /^(https?|ircs?|mailto|xmpp)$/i.test(scheme) ? url : ''
}

function keepSafeUrls(node: Html): void {
  if (node.type === 'element') {
    for (const name of URL_ATTRIBUTES) {
      const url = node.properties[name]
      if (url !== undefined && url !== null) node.properties[name] = safeUrl(String(url))
    }
  }
  if ('children' in node) node.children.forEach(keepSafeUrls)
}

// HTML that spans several blocks: a block without any is read as an empty place, which then draws itself.

const secret = uniqueId()
const placeOf = (at: number): Element => element('section', { dataPlace: `${secret}/${at}` })

const withPlaces = (schema: Schema): Schema => ({
  ...schema,
  attributes: {
    ...schema.attributes,
    section: [...(schema.attributes?.['section'] ?? []), ['dataPlace', new RegExp(`^${secret}/`)]],
  },
})
const PLACES = withPlaces(LOOMWELL_SANITIZE_SCHEMA)
const CHAT_PLACES = withPlaces(LOOMWELL_CHAT_SANITIZE_SCHEMA)

/** Which block stands in this element; undefined for an author's own. */
export function blockAt(node: Html | undefined): number | undefined {
  if (node?.type !== 'element' || node.tagName !== 'section') return undefined
  const [key, at] = String(node.properties['dataPlace']).split('/')
  return key === secret ? Number(at) : undefined
}

const tagsOfFigures = new Set(CHAT_BLOCK_TAGS)

/** Notes join in runs; the parts of a table mean nothing by themselves. */
const DEPENDS_ON_OTHERS = /<\/note\b|<\/?(?:t[rdh]|thead|tbody|tfoot|caption|col|colgroup)\b/i

const lastElement = (node: Element | HtmlRoot | undefined): Element | undefined => {
  const last = node?.children.at(-1)
  return last?.type === 'element' ? last : undefined
}

/** Whether a block leaves no element open, closes none of an earlier block and joins no run of notes. */
export function isSelfContained(source: string): boolean {
  if (!MAY_BE_HTML.test(source)) return true
  if (DEPENDS_ON_OTHERS.test(source)) return false
  const closed = new Set(
    [...source.matchAll(/<\/([a-z][\w-]*)/gi)].map(([, tag = '']) => tag.toLowerCase()),
  )
  const own = unsafeTree(source, { definitions: NO_DEFINITIONS, chatBlocks: true }).children
  // Inside one open element of each closed kind, and before something that must stand beside the block.
  const tree = asRoot(
    readHtml({
      type: 'root',
      children: [
        ...[...closed].map((tag) => ({ type: 'raw' as const, value: `<${tag}>` })),
        ...own,
        placeOf(0),
      ],
    }),
  )
  let node: Element | HtmlRoot | undefined = tree
  for (const tag of closed) {
    node = lastElement(node)
    if (node?.tagName !== tag) return false
  }
  let last = lastElement(node)
  // A figure without its end tag ends here: it would hide the rest of the answer.
  while (last && tagsOfFigures.has(last.tagName)) last = lastElement(last)
  return blockAt(last) === 0
}

export interface SharedBlock {
  readonly source: string
  readonly isSelfContained: boolean
}

const sharedTree = (blocks: readonly SharedBlock[], drawing: Drawing): HtmlRoot => ({
  type: 'root',
  children: blocks.flatMap((block, at) =>
    block.isSelfContained ? [placeOf(at)] : unsafeTree(block.source, drawing).children,
  ),
})

/** Draws blocks that share HTML, with a place for each that has none of it. */
export const drawShared = (blocks: readonly SharedBlock[], drawing: Drawing): HtmlRoot =>
  finish(sharedTree(blocks, drawing), true, drawing.chatBlocks)

/** The first block that stands beside the HTML of the first one again, not within; -1 when there is none yet. */
export function firstBeside(blocks: readonly SharedBlock[]): number {
  const tree = readHtml(sharedTree(blocks, { definitions: NO_DEFINITIONS, chatBlocks: true }))
  return ('children' in tree ? tree.children : []).map(blockAt).find((at) => at !== undefined) ?? -1
}
