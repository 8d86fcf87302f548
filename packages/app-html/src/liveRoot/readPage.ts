import { type DefaultTreeAdapterTypes, parse, type Token } from 'parse5'

/** Marks the one element of a page that people edit in place; the rest stays as it is stored. */
const SYNC_ROOT_ATTR = 'data-sync-root'

type Node = DefaultTreeAdapterTypes.Node
type Element = DefaultTreeAdapterTypes.Element

/** A node of a page with the text that it was read from. */
export interface Piece {
  /** The same for pieces that mean the same, however they are written. */
  readonly key: number
  readonly name: string
  readonly value: string
  readonly attributes: ReadonlyMap<string, string>
  readonly children: readonly Piece[]
  /** Empty tags are those that the browser adds by itself, such as `tbody`. */
  readonly openingTag: string
  readonly closingTag: string
  readonly source: string
  readonly start: number
  /** No tag was left out. */
  readonly isComplete: boolean
  /** Text that is written without escapes, such as a script. */
  readonly isRaw: boolean
  /** Text whose blanks and line ends are all the same. */
  readonly isPlain: boolean
}

/** Reads the pages of one comparison, so that their keys can be compared. */
export function createPageReader() {
  const keys = new Map<string, number>()
  const keyOf = (meaning: string) => {
    const key = keys.get(meaning) ?? keys.size
    keys.set(meaning, key)
    return key
  }

  function readNode(node: Node, page: string, parent = '', limit = page.length): Piece {
    const place = 'sourceCodeLocation' in node ? node.sourceCodeLocation : null
    const element = 'tagName' in node ? node : null
    const content = 'content' in node ? node.content.childNodes : (element?.childNodes ?? [])
    const attributes = new Map(
      element?.attrs
        // Scripts leave them behind when they take a class or a style back.
        .filter(({ name, value }) => value || !/^(?:class|style)$/.test(name))
        .map((each) => [attributeName(each), each.value]),
    )
    const value = 'value' in node ? node.value : 'data' in node ? node.data : ''
    const tags: Partial<Token.ElementLocation> = element?.sourceCodeLocation ?? {}
    const { startTag, endTag } = tags
    // Blanks behind the end of the body belong to its last text.
    const end = endTag?.startOffset ?? limit
    const children = content.map((child) => readNode(child, page, node.nodeName, end))
    // Blanks that the browser drops there belong to the tag.
    const contentStart = Math.max(startTag?.endOffset ?? 0, children[0]?.start ?? 0)
    const inner = children.map(({ source }) => source).join('')
    const meaning = [node.nodeName, value, ...attributes, ...children.map(({ key }) => key)].join(
      '\0',
    )
    return {
      key: keyOf(meaning),
      name: node.nodeName,
      value,
      attributes,
      children,
      openingTag: startTag ? page.slice(startTag.startOffset, contentStart) : '',
      closingTag: endTag ? page.slice(endTag.startOffset, endTag.endOffset) : '',
      source: place ? page.slice(place.startOffset, Math.min(place.endOffset, limit)) : inner,
      start: place?.startOffset ?? -1,
      isComplete:
        !element ||
        (startTag !== undefined &&
          (endTag !== undefined || VOID.test(element.tagName) || element.namespaceURI !== HTML) &&
          children.every(({ isComplete }) => isComplete)),
      isRaw: RAW.test(parent),
      isPlain: !RAW.test(parent) && !KEEPS_LINES.test(parent),
    }
  }

  /** The first element that people edit in place, as the browser finds it. */
  return function readRoot(page: string): Piece | undefined {
    const root = findElement(parse(page, { sourceCodeLocationInfo: true }), isLiveRoot)
    return root && readNode(root, page)
  }
}

const HTML = 'http://www.w3.org/1999/xhtml'
export const VOID = /^(?:area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/
export const KEEPS_LINES = /^(?:pre|textarea|listing)$/
const RAW = /^(?:style|script|xmp|iframe|noembed|noframes|plaintext|noscript)$/

const attributeName = ({ prefix, name }: { prefix?: string; name: string }) =>
  prefix ? `${prefix}:${name}` : name

export const isLiveRoot = ({ attrs }: Element): boolean =>
  attrs.some(({ name }) => name === SYNC_ROOT_ATTR)

/** The first one in the order of the document. */
export function findElement(
  node: Node,
  isWanted: (element: Element) => boolean,
): Element | undefined {
  if ('attrs' in node && isWanted(node)) return node
  for (const child of 'childNodes' in node ? node.childNodes : []) {
    const found = findElement(child, isWanted)
    if (found) return found
  }
  return undefined
}
