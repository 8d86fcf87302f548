import type { Token } from 'markdown-it'
import {
  areSameDefinitions,
  type Definitions,
  mergeDefinitions,
  newDefinitions,
  NO_DEFINITIONS,
} from './definitions'
import { firstBeside, isSelfContained } from './htmlTree'
import { environment, parser } from './parser'
import { dropTableHead, lineSoFar } from './text/begunText'
import {
  copyReader,
  heldLines,
  LINE_BREAK,
  newReader,
  readLine,
  type TextOptions,
  type TextReader,
} from './text/textReader'

export interface Block {
  readonly source: string
  /** The labels of the definitions it asked for when it was drawn. */
  readonly asked: Set<string>
  readonly isSelfContained: boolean
}

/** A block, or those that share the HTML of the first. */
export type Item = Block | { readonly blocks: readonly Block[] }

/** The blocks of an answer stand in groups of this size. */
export const GROUP_SIZE = 32

/** A text that grows, as blocks. What is settled is never read again and stays the same objects. */
export interface Growing {
  readonly reader: TextReader
  /** The last line, as far as it has come. */
  readonly line: string
  /** Settled, in groups of at most `GROUP_SIZE`. */
  readonly groups: readonly (readonly Item[])[]
  /** Settled too, but within HTML that is still open. */
  readonly within: readonly Block[]
  /** The lines after the settled blocks, and the blocks that they make so far. */
  readonly openLines: readonly string[]
  readonly openBlocks: readonly Block[]
  readonly settledDefinitions: Definitions
  /** To draw after the groups. */
  readonly tail: readonly Item[]
  /** What all of the text defines. */
  readonly definitions: Definitions
  /** The lines of the list of sources. */
  readonly sources: readonly string[]
}

const NOTHING: Omit<Growing, 'reader'> = {
  line: '',
  groups: [],
  within: [],
  openLines: [],
  openBlocks: [],
  settledDefinitions: NO_DEFINITIONS,
  tail: [],
  definitions: NO_DEFINITIONS,
  sources: [],
}

export const startGrowing = (options: TextOptions = {}): Growing => ({
  ...NOTHING,
  reader: newReader(options),
})

const LAST_LINE_BREAK = /\r\n|\n|\r/

/**
 * Adds what has come. `ended` tells that nothing follows: until then the beginning of a link, a token or a
 * tag at the very end waits for its other half.
 */
export function grow(before: Growing, delta: string, ended = false): Growing {
  if (!delta && !ended) return before
  const wholeLines = (before.line + delta).split(ended ? LAST_LINE_BREAK : LINE_BREAK)
  const line = wholeLines.pop() ?? ''
  const reader = copyReader(before.reader)
  const settledLines: string[] = []
  let base = before
  for (const each of wholeLines) {
    readLine(reader, each, settledLines)
    if (reader.droppedFrontMatter) base = { ...NOTHING, reader }
    reader.droppedFrontMatter = false
  }
  const openLines = settledLines.length > 0 ? [...base.openLines, ...settledLines] : base.openLines

  // What the last line would make of it, were it whole.
  const end = copyReader(reader)
  const lastLines: string[] = []
  readLine(end, ended || reader.isFenced ? line : lineSoFar(line), lastLines)
  if (end.droppedFrontMatter) return { ...NOTHING, reader, line }

  const lines = [...openLines, ...lastLines, ...heldLines(end)]
  if (!ended && !end.isFenced) dropTableHead(lines)
  const cut = cutIntoBlocks(lines, openLines.length, base)
  const definitions = mergeDefinitions(base.settledDefinitions, cut.defined)
  const within = cut.settled ? [...base.within, ...cut.blocks.slice(0, cut.settled)] : base.within
  const openBlocks = cut.blocks.slice(cut.settled)
  const items = arrange(within, openBlocks, base.within.length)
  const done = countSettled(items, within.length)
  return {
    reader,
    line,
    openBlocks,
    groups: done.items ? addToGroups(base.groups, items.slice(0, done.items)) : base.groups,
    within: done.blocks ? within.slice(done.blocks) : within,
    openLines: cut.settledLines ? openLines.slice(cut.settledLines) : openLines,
    settledDefinitions: cut.settledLines
      ? mergeDefinitions(
          base.settledDefinitions,
          definitionsOf(openLines.slice(0, cut.settledLines)),
        )
      : base.settledDefinitions,
    tail: items.slice(done.items),
    definitions: areSameDefinitions(definitions, before.definitions)
      ? before.definitions
      : definitions,
    sources: end.sources,
  }
}

/** Cuts lines into blocks. Those before the last one that began on a whole line can never change again. */
function cutIntoBlocks(lines: readonly string[], wholeLines: number, before: Growing) {
  const defined = newDefinitions()
  const tokens: Token[] = []
  const known = environment(before.settledDefinitions, { defined })
  parser.block.parse(lines.join('\n'), parser, known, tokens)
  const starts = blockStarts(tokens)
  const blocks = starts.map((start, at): Block => {
    const source = lines.slice(start, starts[at + 1]).join('\n')
    const old = before.openBlocks[at]
    if (old?.source === source) return old
    return { source, asked: old?.asked ?? new Set(), isSelfContained: isSelfContained(source) }
  })
  const settled = Math.max(
    0,
    starts.findLastIndex((start) => start < wholeLines),
  )
  return { blocks, settled, settledLines: settled ? (starts[settled] ?? 0) : 0, defined }
}

function blockStarts(tokens: readonly Token[]): number[] {
  const starts: number[] = []
  tokens.forEach((token, at) => {
    if (token.level !== 0 || token.nesting < 0) return
    const last = tokens[at - 1]
    // A text right below a definition belongs to it: until it came, both were one paragraph.
    if (last?.type === 'reference_definition' && last.map?.[1] === token.map?.[0]) return
    // A footnote has no place of its own.
    const start = starts.length > 0 ? (token.map ?? tokens[at + 1]?.map)?.[0] : 0
    if (start !== undefined && start !== starts.at(-1)) starts.push(start)
  })
  return starts
}

/**
 * Puts together the blocks that share HTML. The first `known` of those within are known to stand in an
 * element that is still open.
 */
function arrange(within: readonly Block[], open: readonly Block[], known: number): Item[] {
  const blocks = [...within, ...open]
  if (known > 0 && blocks.slice(known).every((block) => block.isSelfContained)) return [{ blocks }]
  const items: Item[] = []
  for (let at = 0; at < blocks.length;) {
    const first = blocks[at]
    if (first?.isSelfContained) {
      items.push(first)
      at++
      continue
    }
    let end = -1
    for (let size = 2; end < 0; size *= 2) {
      end = firstBeside(blocks.slice(at, at + size))
      if (at + size >= blocks.length) break
    }
    const shared = blocks.slice(at, end < 0 ? undefined : at + end)
    items.push({ blocks: shared })
    at += shared.length
  }
  return items
}

/** How many items, and blocks in them, will stay as they are. */
function countSettled(items: readonly Item[], settledBlocks: number) {
  const done = { items: 0, blocks: 0 }
  for (const item of items) {
    const size = 'blocks' in item ? item.blocks.length : 1
    // Only a whole block after them shows that it stands beside their HTML.
    const needed = 'blocks' in item ? size + 1 : size
    if (done.blocks + needed > settledBlocks) break
    done.items++
    done.blocks += size
  }
  return done
}

/** Fills the last group up and begins new ones; all others stay the same objects. */
export function addToGroups(groups: Growing['groups'], items: readonly Item[]): Growing['groups'] {
  const last = groups.at(-1) ?? []
  const isFull = last.length >= GROUP_SIZE
  const added = isFull ? items : [...last, ...items]
  const all = isFull ? [...groups] : groups.slice(0, -1)
  for (let at = 0; at < added.length; at += GROUP_SIZE) all.push(added.slice(at, at + GROUP_SIZE))
  return all
}

function definitionsOf(lines: readonly string[]): Definitions {
  const defined = newDefinitions()
  const text = lines.join('\n')
  if (text.includes(']:'))
    parser.block.parse(text, parser, environment(NO_DEFINITIONS, { defined }), [])
  return defined
}
