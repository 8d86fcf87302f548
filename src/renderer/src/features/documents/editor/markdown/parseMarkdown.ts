import type { Definition, FootnoteDefinition, Html, Nodes, RootContent } from 'mdast'
import { fromMarkdown } from 'mdast-util-from-markdown'
import { gfmFromMarkdown } from 'mdast-util-gfm'
import { gfm } from 'micromark-extension-gfm'

const OPTIONS = {
  // The read view strikes only what stands between two tildes.
  extensions: [gfm({ singleTilde: false })],
  // Its transform looks through all text once more for addresses, of which the first step finds nearly all.
  mdastExtensions: gfmFromMarkdown().map((extension) => ({ ...extension, transforms: [] })),
}

/** Nobody types this sign. It stands for the bar of a wiki link, which would end the cell of a table. */
const BAR = '\u2999'
const CODE_OR_WIKI_LINK = /(`+)(?!`)[^\n]*?[^`\n]\1(?!`)|\[\[[^\]\n]*\]\]/g

/** Labels of links as the parser compares them, and of footnotes, which begin with "^". */
type Labels = ReadonlySet<string>

/** Tells the parser before the first line of a piece what the rest of the text defines. */
function knowing(labels: Labels): ReturnType<typeof gfm> {
  let isTold = false
  return {
    document: {
      null: {
        tokenize(_effects, _ok, goOn) {
          const { parser } = this
          if (!isTold) {
            const isNote = (label: string) => label.startsWith('^')
            parser.defined = [...labels].filter((label) => !isNote(label))
            parser.gfmFootnotes = [...labels].filter(isNote).map((label) => label.slice(1))
          }
          isTold = true
          return goOn
        },
      },
    },
  }
}

function parse(text: string, labels: Labels): RootContent[] {
  const guarded = text.includes(BAR)
    ? text
    : text.replace(CODE_OR_WIKI_LINK, (found) =>
        found.startsWith('[') ? found.replace(/(?<!\\)\|/g, BAR) : found,
      )
  const extensions = [...OPTIONS.extensions, ...(labels.size > 0 ? [knowing(labels)] : [])]
  const { children } = fromMarkdown(guarded, { ...OPTIONS, extensions })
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
  /** In characters. */
  readonly pieceSize: number
  readonly blocks: RootContent[]
  /** Where the first block begins that is still to be read. */
  end: number
  /** What the blocks define that have been read. */
  readonly defined: Set<string>
  /** What the whole text defines, which changes how each block reads. */
  readonly labels: Labels
  /** Nobody knows before the end whether a line defines something. If it is otherwise, all is read once more. */
  readonly isGuess: boolean
}

/** A footnote, or a label with nothing but an address and its title. "[Ines]: call them back" defines nothing. */
const DEFINITION =
  /^(?:[ \t>]|[-+*][ \t]|\d+[.)][ \t])*\[(?:(\^(?:\\.|[^\]\\\n])+)\]:|((?:\\.|[^\]\\\n])+)\]:\s*(?:<[^>\n]*>|[^\s<]\S*)[ \t]*(?:$|["'(]))/gm

const plainLabel = (label: string): string =>
  label.replace(/\s+/g, ' ').trim().toLowerCase().toUpperCase()

const guessLabels = (text: string): Labels =>
  new Set(
    text.includes(']:')
      ? Array.from(text.matchAll(DEFINITION), ([, note, link]) => plainLabel(note ?? link ?? ''))
      : [],
  )

/** Read within a few milliseconds. */
const PIECE_SIZE = 4000

function begin(text: string, pieceSize = PIECE_SIZE, known?: Labels): Parsing {
  // A short text is read in one piece, which finds its definitions by itself.
  const isGuess = !known && text.length > pieceSize
  const labels = known ?? (isGuess ? guessLabels(text) : new Set())
  return { text, pieceSize, blocks: [], end: 0, defined: new Set(), labels, isGuess }
}

function addLabels(node: Nodes, labels: Set<string>): void {
  if (isDefinition(node)) {
    labels.add((node.type === 'definition' ? '' : '^') + plainLabel(node.identifier))
  }
  if ('children' in node) for (const child of node.children) addLabels(child, labels)
}

const isSame = (one: Labels, other: Labels): boolean =>
  one.size === other.size && [...one].every((label) => other.has(label))

/**
 * Takes the block away with which the next piece begins. The title of a definition may stand below it, and what
 * follows it without an empty line reads otherwise on its own.
 */
function takeOpen(blocks: RootContent[]): RootContent | undefined {
  const last = blocks.pop()
  return blocks.at(-1)?.type === 'definition' ? blocks.pop() : last
}

/** Some texts take minutes. Nobody has to wait for that who only reads them. */
const PATIENCE_MS = 100

/**
 * Reads the next blocks. The last one of a piece may go on behind it, so that the next piece begins with it. Returns
 * false when it is not worth the time to read them ahead.
 */
function parseNext(parsing: Parsing, isAhead = false): boolean {
  const begun = performance.now()
  const { text, blocks, end: start, defined, labels } = parsing
  let size = parsing.pieceSize
  for (;;) {
    const lineEnd = text.indexOf('\n', start + size)
    const isLast = lineEnd < 0
    const piece = text.slice(start, isLast ? undefined : lineEnd + 1)
    const isSlow = piece.length > 2 * size || performance.now() - begun > PATIENCE_MS
    if (isAhead && isSlow) return false
    const found = parse(piece, labels)
    const open = isLast ? undefined : takeOpen(found)
    if (isLast || (open && found.length > 0)) {
      parsing.end = open ? start + indentedStart(piece, open) : text.length
      for (const block of found) {
        if (start > 0) moveBy(start, block)
        blocks.push(block)
        if (piece.includes(']:')) addLabels(block, defined)
      }
      if (isLast && parsing.isGuess && !isSame(labels, defined)) {
        Object.assign(parsing, begin(text, parsing.pieceSize, defined))
      }
      return true
    }
    size *= 2
  }
}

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
  return parseNext(ahead, true) && ahead.end < text.length
}

export function forgetAhead(): void {
  ahead = begin('')
}

/** The blocks of a text, with their exact places in it. */
export function parseBlocks(text: string, pieceSize = PIECE_SIZE): RootContent[] {
  const isAhead = ahead.text === text && ahead.pieceSize === pieceSize
  const parsing = isAhead ? ahead : begin(text, pieceSize)
  while (parsing.end < text.length) parseNext(parsing)
  return joinDivs(parsing.blocks, text)
}

export const isDefinition = (node: Nodes): node is Definition | FootnoteDefinition =>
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
