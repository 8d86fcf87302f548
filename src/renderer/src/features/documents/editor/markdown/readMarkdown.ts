import type { Node, Schema } from '@tiptap/pm/model'
import type { Nodes } from 'mdast'
import { isTangled } from '@renderer/features/markdown'
import { blockNode } from './blockNodes'
import { lengthOfHead } from './frontMatter'
import { type Definitions, endOf, indentedStart, parseMarkdown } from './parseMarkdown'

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
  readonly definitions: Definitions
  readonly eol: '\n' | '\r\n'
}

export function readMarkdown(text: string, schema: Schema): Reading {
  const head = text.slice(0, lengthOfHead(text))
  const body = text.slice(head.length)
  if (isTangled(body)) return readAsOne(head, body, schema)
  const parsed = parseMarkdown(body)
  const { definitions } = parsed
  const context = { text: body, schema, definitions, isQuoted: false }
  const { pieces, end } = cut(body, parsed.blocks)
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

/** What a piece of a document means, read with all that the document defines. */
export function readPiece(text: string, known: Definitions, schema: Schema): Node[] {
  const { blocks, definitions } = parseMarkdown(text, { known })
  return blocks.map((block) => blockNode(block, { text, schema, definitions, isQuoted: false }))
}
