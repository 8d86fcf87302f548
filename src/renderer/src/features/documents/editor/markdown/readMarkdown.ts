import type { Node, Schema } from '@tiptap/pm/model'
import type { Nodes } from 'mdast'
import { isTangled } from '@renderer/features/markdown'
import { blockNode, type ReadingContext } from './blockNodes'
import { lengthOfHead } from './frontMatter'
import { endOf, indentedStart, isDefinition, parseBlocks, startOf } from './parseMarkdown'

/** A block of a document with the text that it was read from. */
export interface Block {
  readonly node: Node
  readonly source: string
  /** What stands between the block before and this one. */
  readonly gap: string
  /** The items of a list. */
  readonly parts?: readonly Block[]
}

/** A document as it was read: its pieces, joined, are the text again. */
export interface Reading {
  /** A byte-order mark and front matter, which the editor never shows. */
  readonly head: string
  readonly blocks: readonly Block[]
  readonly tail: string
  /** The sources of link definitions by their labels; those of footnotes begin with "^". */
  readonly definitions: ReadonlyMap<string, string>
  readonly eol: '\n' | '\r\n'
}

export function readMarkdown(text: string, schema: Schema): Reading {
  const head = text.slice(0, lengthOfHead(text))
  const body = text.slice(head.length)
  if (isTangled(body)) return readAsOne(head, body, schema)
  const parsed = parseBlocks(body)
  const context = contextOf(body, parsed, schema)
  const definitions = new Map<string, string>()
  for (const definition of parsed.filter(isDefinition)) {
    const label = (definition.type === 'definition' ? '' : '^') + definition.identifier
    // Of several, the first one counts.
    if (definitions.has(label)) continue
    definitions.set(label, body.slice(indentedStart(body, definition), endOf(definition)))
  }
  const { pieces, end } = cut(body, parsed)
  const blocks = pieces.map(({ from, ...piece }) => {
    const node = blockNode(from, context)
    const isList = from.type === 'list' && from.children.length === node.childCount
    if (!isList || !node.type.name.endsWith('List')) return { node, ...piece }
    const items = cut(body, from.children, indentedStart(body, from)).pieces
    const parts = items.map(({ source, gap }, at) => ({ node: node.child(at), source, gap }))
    return { node, ...piece, parts }
  })
  const eol = body.includes('\r\n') ? '\r\n' : '\n'
  return { head, blocks, tail: body.slice(end), definitions, eol }
}

/** Somebody else has made it of the text that this person edits: it stays as it is, and can be written below. */
function readAsOne(head: string, body: string, schema: Schema): Reading {
  const source = body.trimEnd()
  const node = schema.node('sourceBlock', { source })
  return {
    head,
    blocks: [{ node, source, gap: '' }],
    tail: body.slice(source.length),
    definitions: new Map(),
    eol: body.includes('\r\n') ? '\r\n' : '\n',
  }
}

function cut<Piece extends Nodes>(text: string, nodes: readonly Piece[], start = 0) {
  let end = start
  const pieces = nodes.map((from) => {
    const begin = indentedStart(text, from)
    const gap = text.slice(end, begin)
    end = endOf(from)
    return { from, gap, source: text.slice(begin, end) }
  })
  return { pieces, end }
}

function contextOf(text: string, blocks: readonly Nodes[], schema: Schema): ReadingContext {
  const links: Map<string, { href: string; title: string | null }> = new Map()
  for (const block of blocks) {
    if (block.type === 'definition' && !links.has(block.identifier)) {
      links.set(block.identifier, { href: block.url, title: block.title ?? null })
    }
  }
  return { text, schema, links, isQuoted: false }
}

/** A text as labels are found in it: in small letters, and the same wherever its lines end. */
export const withPlainLabels = (text: string): string =>
  text.toLowerCase().replace(/\s*\n[\s>]*|\s+/g, ' ')

/** What a piece of a document means, read with the definitions that it uses. */
export function readPiece(
  piece: string,
  definitions: Reading['definitions'],
  schema: Schema,
): Node[] {
  const labels = withPlainLabels(piece)
  const used = [...definitions]
    .filter(([label, source]) => labels.includes(`[${label}`) && !piece.includes(source))
    .map(([, source]) => `${source}\n\n`)
  // They go first: an open fence or HTML block would swallow what follows it.
  const before = used.length > 0 ? `${used.join('')}<!-- -->\n\n` : ''
  const text = before + piece
  const blocks = parseBlocks(text)
  const context = contextOf(text, blocks, schema)
  return blocks
    .filter((block) => startOf(block) >= before.length)
    .map((block) => blockNode(block, context))
}
