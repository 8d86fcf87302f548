import type { Node, Schema } from '@tiptap/pm/model'
import { lengthOfHead } from './markdown/frontMatter'
import { type Block, type Reading, readMarkdown } from './markdown/readMarkdown'

/** Reads a text that goes into a document. Only at the top of one is front matter what nobody sees. */
export function readPasted(text: string, schema: Schema): Reading {
  const head = text.slice(0, lengthOfHead(text)).replace(/^\uFEFF/, '')
  const rest = text.slice(lengthOfHead(text))
  return readMarkdown(head ? `\`\`\`yaml\n${head.trim()}\n\`\`\`\n\n${rest}` : rest, schema)
}

/** Whether somebody has plainly written Markdown: most signs of it stand in other texts, too. */
export const isPlainlyMarkdown = ({ blocks }: Reading): boolean =>
  blocks.some((block) => isPlainSign(block) && !(isOfCode(block) && isCode(blocks)))

/** Comments look like headings, and settings have lists. */
const isOfCode = ({ node }: Block) => /heading|List$/.test(node.type.name)

/** A command, a setting, a section or a step, where a sentence would begin with a capital. */
const CODE = /^(?:#\s+)?(?:\p{Ll}|[\w.-]+\s*=|\[[^\]]*\]\s*(?:\n|$)|[A-Z]{2,}\s|[$@./]|#!)/u

/**
 * Scripts and settings put a comment right above what it explains, and a name right above its list. The first such
 * line decides, or a comment that stands alone.
 */
function isCode(blocks: readonly Block[]): boolean {
  const isClose = (block?: Block) => block !== undefined && !/\n\s*\n/.test(block.gap)
  const line = blocks.find(
    (block, at) =>
      blocks.length === 1 ||
      (block.node.type.name === 'paragraph' &&
        ((at > 0 && isClose(block)) || isClose(blocks[at + 1]))),
  )
  return line !== undefined && CODE.test(line.source)
}

function isPlainSign({ node, source, parts = [] }: Block): boolean {
  switch (node.type.name) {
    case 'heading':
      // A line of signs below a text often only ends it.
      return source.startsWith('#')
    case 'bulletList':
    case 'taskList':
      // Changed lines begin with a plus.
      return parts.length > 1 && !source.startsWith('+')
    case 'orderedList':
      return parts.length > 1 && areCounted(parts)
    case 'table':
      return !source.startsWith('<')
    case 'codeBlock':
      return /^(```+|~~~+)[^]*\n\s*\1\s*$/.test(source)
    case 'blockquote':
      // Not "> 50 people", and not the prompt of a shell.
      return /^>\s*[^\s\d>]/.test(source)
    default:
      return hasLink(node, source)
  }
}

/** Days of a month begin lines like numbers do, and would be counted anew. */
function areCounted(items: readonly Block[]): boolean {
  const numbers = items.map(({ source }) => parseInt(source, 10))
  const [first = 0] = numbers
  return numbers.every((number, at) => number === first + at) || new Set(numbers).size === 1
}

/** In code, brackets follow each other as well, but hold no address. */
function hasLink(node: Node, source: string): boolean {
  if (!/\]\([^\s)]*[:/.#]/.test(source)) return false
  let isFound = false
  node.descendants(({ marks }) => {
    isFound ||= marks.some(({ type }) => type.name === 'link')
  })
  return isFound
}
