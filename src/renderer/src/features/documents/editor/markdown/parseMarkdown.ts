import type {
  Definition,
  FootnoteDefinition,
  Html,
  ImageReference,
  LinkReference,
  Nodes,
  RootContent,
} from 'mdast'
import { fromMarkdown } from 'mdast-util-from-markdown'
import { gfmFromMarkdown } from 'mdast-util-gfm'
import { gfm } from 'micromark-extension-gfm'
import { normalizeIdentifier } from 'micromark-util-normalize-identifier'

const OPTIONS = {
  // The read view strikes only what stands between two tildes.
  extensions: [gfm({ singleTilde: false })],
  // Its transform looks through all text once more for addresses, of which the first step finds nearly all.
  mdastExtensions: gfmFromMarkdown().map((extension) => ({ ...extension, transforms: [] })),
}

type Extension = ReturnType<typeof gfm>

/** Nobody types this sign. It stands for the bar of a wiki link, which would end the cell of a table. */
const BAR = '\u2999'
const CODE_OR_WIKI_LINK = /(`+)(?!`)[^\n]*?[^`\n]\1(?!`)|\[\[[^\]\n]*\]\]/g

/** A link definition or a footnote, with the text that it was read from. */
export interface WrittenDefinition {
  readonly node: Definition | FootnoteDefinition
  readonly source: string
}

/** What a text defines, by labels as the parser compares them. Those of footnotes begin with "^". */
export type Definitions = ReadonlyMap<string, WrittenDefinition>

/** Tells the parser on each line what other parts of the text define, before it looks for a footnote. */
function knowing(labels: readonly string[]): Extension {
  // Without a blank, it is always a footnote.
  const isNote = (label: string) => /^\^\S+$/.test(label)
  const defined = labels.filter((label) => !isNote(label))
  const gfmFootnotes = labels.filter(isNote).map((label) => label.slice(1))
  const tell: NonNullable<Extension['document']>[string] = {
    tokenize(_effects, _ok, goOn) {
      Object.assign(this.parser, { defined, gfmFootnotes })
      return goOn
    },
  }
  return { document: { ['['.charCodeAt(0)]: tell, null: tell } }
}

function parse(text: string, labels: readonly string[]): RootContent[] {
  const guarded = text.includes(BAR)
    ? text
    : text.replace(CODE_OR_WIKI_LINK, (found) =>
        found.startsWith('[') ? found.replace(/(?<!\\)\|/g, BAR) : found,
      )
  const extensions = [...OPTIONS.extensions, ...(labels.length > 0 ? [knowing(labels)] : [])]
  // The parser takes a byte-order mark away without counting it: this one, and none of the text.
  const { children } = fromMarkdown(`\uFEFF${guarded}`, { ...OPTIONS, extensions })
  if (guarded !== text) children.forEach(restoreBars)
  children.forEach(leaveDefinitions)
  return children
}

/** The parser counts the definitions right above an underlined heading to it, too. */
function leaveDefinitions(block: RootContent, at: number, blocks: readonly RootContent[]): void {
  const above = blocks[at - 1]
  if (block.type !== 'heading' || !above || startOf(block) >= endOf(above)) return
  const start = block.children[0]?.position?.start
  if (start && block.position) block.position.start = start
}

function restoreBars(node: Nodes): void {
  for (const [name, value] of Object.entries(node)) {
    if (typeof value === 'string') Object.assign(node, { [name]: value.replaceAll(BAR, '|') })
  }
  if ('children' in node) node.children.forEach(restoreBars)
}

/** A text as far as its blocks have been read. */
interface Parsing {
  readonly text: string
  blocks: RootContent[]
  /** Where the first block begins that is still to be read. */
  end: number
  /** What was known before, and what the blocks define that have been read. */
  readonly definitions: Map<string, WrittenDefinition>
  /** What the whole text defines, which changes how each block reads: a guess, until all has been read once. */
  labels: readonly string[]
}

const NO_DEFINITIONS: Definitions = new Map()

function begin(text: string, known = NO_DEFINITIONS): Parsing {
  const labels = [...new Set([...known.keys(), ...guessLabels(text)])]
  return { text, blocks: [], end: 0, definitions: new Map(known), labels }
}

/** A footnote, or a label with nothing but an address and its title. "[Ines]: call them back" defines nothing. */
const DEFINITION =
  /^[ \t>*+\d.)-]*\[(?:(\^[^\]\s]+)\]:|((?:\\.|[^\]\\\n])+)\]:\s*(?:<[^>\n]*>|[^\s<]\S*)[ \t]*(?:$|["'(]))/gm

const guessLabels = (text: string): string[] =>
  text.includes(']:')
    ? Array.from(text.matchAll(DEFINITION), ([, note, link]) =>
        normalizeIdentifier(note ?? link ?? ''),
      )
    : []

/** In characters: read within a few milliseconds. */
const PIECE_SIZE = 4000

/** Some texts take minutes. Nobody has to wait for that who only reads them. */
const PATIENCE_MS = 100

/**
 * Reads the next blocks. The last one of a piece may go on behind it, so that the next piece begins with it. Returns
 * false when it is not worth the time to read them ahead.
 */
function parseNext(parsing: Parsing, pieceSize = PIECE_SIZE, isAhead = false): boolean {
  const begun = performance.now()
  const { text, blocks, end: start, definitions, labels } = parsing
  for (let size = pieceSize; ; size *= 2) {
    const lineEnd = text.indexOf('\n', start + size)
    const isLast = lineEnd < 0
    const piece = text.slice(start, isLast ? undefined : lineEnd + 1)
    const isSlow = piece.length > 2 * size || performance.now() - begun > PATIENCE_MS
    if (isAhead && isSlow) return false
    const found = parse(piece, labels)
    const open = isLast ? undefined : takeOpen(found)
    if (found.length === 0 && !isLast) continue
    for (const block of found) {
      if (start > 0) moveBy(start, block)
      blocks.push(block)
      if (piece.includes(']:')) addDefinitions(block, text, definitions)
    }
    parsing.end = open ? start + indentedStart(piece, open) : text.length
    if (isLast && !isSame(labels, definitions)) {
      parsing.blocks = []
      parsing.end = 0
      parsing.labels = [...definitions.keys()]
    }
    return true
  }
}

/** Takes the block away with which the next piece begins, with the definitions above it: it may be a title of theirs. */
function takeOpen(blocks: RootContent[]): RootContent | undefined {
  let open = blocks.pop()
  while (blocks.at(-1)?.type === 'definition') open = blocks.pop()
  return open
}

function addDefinitions(node: Nodes, text: string, all: Map<string, WrittenDefinition>): void {
  // Of several, the first one counts.
  if (isDefinition(node) && !all.has(labelOf(node))) {
    all.set(labelOf(node), { node, source: text.slice(startOf(node), endOf(node)) })
  }
  if ('children' in node) for (const child of node.children) addDefinitions(child, text, all)
}

const isSame = (labels: readonly string[], definitions: Definitions): boolean =>
  labels.length === definitions.size && labels.every((label) => definitions.has(label))

function moveBy(distance: number, node: Nodes): void {
  const { position } = node
  if (position) {
    const { start, end } = position
    node.position = {
      start: { ...start, offset: (start.offset ?? 0) + distance },
      end: { ...end, offset: (end.offset ?? 0) + distance },
    }
  }
  if ('children' in node) for (const child of node.children) moveBy(distance, child)
}

let ahead = begin('')

/** Reads a little more of a text that may be asked for soon. Returns whether there is more to read. */
export function parseAhead(text: string): boolean {
  if (ahead.text !== text) ahead = begin(text)
  if (ahead.end === text.length) return false
  return parseNext(ahead, PIECE_SIZE, true) && ahead.end < text.length
}

export function forgetAhead(): void {
  ahead = begin('')
}

interface ParseOptions {
  /** What the text defines that this one is a part of. */
  known?: Definitions
  /** In characters. */
  pieceSize?: number
}

/** The blocks of a text with their exact places in it, and all that is defined for them. */
export function parseMarkdown(text: string, { known, pieceSize }: ParseOptions = {}) {
  const parsing = ahead.text === text && !known ? ahead : begin(text, known)
  while (parsing.end < text.length) parseNext(parsing, pieceSize)
  const definitions: Definitions = parsing.definitions
  return { blocks: joinDivs(parsing.blocks, text), definitions }
}

/** A label as the parser compares it. Those of footnotes begin with "^". */
export const labelOf = ({
  type,
  identifier,
}: Definition | FootnoteDefinition | LinkReference | ImageReference): string =>
  (type.startsWith('footnote') ? '^' : '') + normalizeIdentifier(identifier)

const isDefinition = (node: Nodes): node is Definition | FootnoteDefinition =>
  node.type === 'definition' || node.type === 'footnoteDefinition'

export const startOf = (node: Nodes): number => node.position?.start.offset ?? 0
export const endOf = (node: Nodes): number => node.position?.end.offset ?? 0

/** The start of a block with the blanks that indent it. */
export function indentedStart(text: string, node: Nodes): number {
  let start = startOf(node)
  while (start > 0 && /[ \t]/.test(text.charAt(start - 1))) start -= 1
  return start
}

const HIDDEN = /<!--[^]*?(?:-->|$)|<script[^]*?(?:<\/script>|$)/gi

function openedDivs(node: Nodes): number {
  if (node.type !== 'html') return 0
  const visible = node.value.replace(HIDDEN, '')
  return (visible.match(/<div[\s>]/gi)?.length ?? 0) - (visible.match(/<\/div\s*>/gi)?.length ?? 0)
}

/** A `div` with blank lines inside comes in pieces; from its first to its last tag it is one block of the author's. */
function joinDivs(blocks: readonly RootContent[], text: string): RootContent[] {
  const joined: RootContent[] = []
  const ends = endsOfDivs(blocks)
  for (let first = 0; first < blocks.length; first += 1) {
    const last = ends.get(first) ?? first
    const [opening, closing] = [blocks[first], blocks[last]]
    if (!opening || !closing) continue
    if (last > first) joined.push(wholeHtml(text, opening, closing))
    else joined.push(opening)
    first = last
  }
  return joined
}

/** The places of the blocks that close what others open, by the places of those. */
function endsOfDivs(blocks: readonly RootContent[]): Map<number, number> {
  const ends = new Map<number, number>()
  /** Blocks that have opened more than was closed since, with how much was open before each. */
  const open: { at: number; before: number }[] = []
  let depth = 0
  blocks.forEach((block, at) => {
    const opened = openedDivs(block)
    if (opened > 0) open.push({ at, before: depth })
    depth += opened
    if (opened >= 0) return
    for (let last = open.at(-1); last && last.before >= depth; last = open.at(-1)) {
      ends.set(last.at, at)
      open.pop()
    }
  })
  return ends
}

function wholeHtml(text: string, first: RootContent, last: RootContent): Html {
  const value = text.slice(startOf(first), endOf(last))
  const position = first.position &&
    last.position && { start: first.position.start, end: last.position.end }
  return { type: 'html', value, position }
}
