import type { Node } from '@tiptap/pm/model'
import { normalizeIdentifier } from 'micromark-util-normalize-identifier'
import { isTangled } from '@renderer/features/markdown'
import { type Change, changesBetween } from './changes'
import { habitsOf, withOtherMarkers } from './habits'
import { meaningOf } from './meaning'
import { mergeWords } from './mergeWords'
import { withLabels } from './linkLabels'
import type { WrittenDefinition } from './parseMarkdown'
import { isUnwritten } from './plainBlanks'
import { plainMarkdown } from './plainText'
import { type Block, type Reading, readPiece } from './readMarkdown'

const isSame = (a: Node, b: Node): boolean => a === b || a.eq(b)
const isList = (node: Node): boolean => node.type.name.endsWith('List')

/**
 * The text of an edited document: what was read, with only the changed stretches written anew. Each takes the
 * first form that reads back as what the editor shows, from the least damage to the most.
 */
export function writeMarkdown(reading: Reading, document: Node): string {
  const { blocks, head, tail } = reading
  const { text } = compose({ blocks, nodes: document.children, tail, reading })
  const isJoined = /[^\n]$/.test(head) && head.length > 1 && text !== ''
  return head + (isJoined ? reading.eol : '') + withUsedDefinitions(text, reading)
}

/** A definition that was deleted while a link still uses it stands at the end again. */
function withUsedDefinitions(text: string, { definitions, eol }: Reading): string {
  const gone = [...definitions].filter(([, { source }]) => !text.includes(source))
  if (gone.length === 0) return text
  // Labels may wrap, also within a quote.
  const labels = normalizeIdentifier(text.replace(/\n[\s>]*/g, ' '))
  const missing = gone.filter(([label]) => labels.includes(`[${label}]`))
  if (missing.length === 0) return text
  return [text.trimEnd(), ...missing.map(([, each]) => outside(each))].join(eol + eol) + eol
}

/** A definition without the signs and blanks that begin its further lines within a quote or a list. */
function outside({ node, source }: WrittenDefinition): string {
  const depth = (node.position?.start.column ?? 1) - 1
  return source.replace(new RegExp(`\\n[ \\t>]{0,${depth}}`, 'g'), '\n').trimEnd()
}

const withLineEnds = (text: string, { eol }: Reading): string =>
  eol === '\n' ? text : text.replace(/\r?\n/g, eol)

interface Composition {
  blocks: readonly Block[]
  nodes: readonly Node[]
  tail: string
  reading: Reading
  /** The blocks are the items of this list: a long one is not written anew for one word. */
  list?: Node
}

interface Written {
  text: string
  /** Whether it reads back as what the editor shows. */
  isExact: boolean
}

function compose(composition: Composition): Written {
  const { blocks, nodes, tail } = composition
  const read = blocks.map(({ node }) => node)
  const pieces: string[] = []
  let isExact = true
  let done = 0
  let gap: string | undefined
  const keep = (end: number) => {
    for (const block of blocks.slice(done, end)) {
      pieces.push(gap ?? block.gap, block.source)
      gap = undefined
    }
    done = end
  }
  const changes = changesBetween(read, nodes, { isSame }) ?? []
  let changed = -1
  for (const [at, change] of changes.entries()) {
    const isWritten = change.to <= changed
    if (isWritten) continue
    const stretch = writeChange(change, { changed, next: changes[at + 1] }, composition)
    keep(stretch.from)
    pieces.push(stretch.text)
    gap = stretch.after
    isExact &&= stretch.isExact
    done = changed = stretch.to
  }
  keep(blocks.length)
  pieces.push(gap ?? tail)
  return { text: pieces.join(''), isExact }
}

interface OtherChanges {
  /** Where the last one ended. */
  changed: number
  next?: Change
}

/** With a neighbour if it reads otherwise alone: lists take in what is indented below them, and open fences all. */
function writeChange(change: Change, { changed, next }: OtherChanges, composition: Composition) {
  const { from, to, newFrom, newTo } = change
  const wider: Change[] = []
  if (next?.from === to + 1) wider.push({ ...next, from, newFrom })
  else if (to < composition.blocks.length) wider.push({ ...change, to: to + 1, newTo: newTo + 1 })
  if (from > changed + 1) wider.push({ ...change, from: from - 1, newFrom: newFrom - 1 })
  const write = (each: Change) => ({ ...each, ...writeOnce(stretchOf(each, composition)) })
  const alone = write(change)
  for (const each of alone.isExact ? [] : wider) {
    const whole = write(each)
    if (whole.isExact) return whole
  }
  return alone
}

/** Neighbouring blocks that changed, with what stands around them. */
interface Stretch extends Composition {
  was: readonly Block[]
  now: readonly Node[]
  previous?: Block
  next?: Block
  /** How many items of the list stand before. */
  at: number
  gapBefore: string
  gapAfter: string
}

function stretchOf(change: Change, composition: Composition): Stretch {
  const { blocks, nodes, tail, reading, list } = composition
  const { eol } = reading
  const was = blocks.slice(change.from, change.to)
  const previous = blocks[change.from - 1]
  const next = blocks[change.to]
  const apart = list ? eol : eol + eol
  const besidePrevious = list ? next?.gap || previous?.gap || eol : apart
  const gapBefore = was[0]?.gap ?? (previous ? besidePrevious : (next?.gap ?? ''))
  const gapBeforeNext = was.length > 0 || previous ? next?.gap : apart
  return {
    ...composition,
    was,
    now: nodes.slice(change.newFrom, change.newTo),
    previous,
    next,
    at: change.newFrom,
    gapBefore,
    gapAfter: next ? (gapBeforeNext ?? apart) : tail,
  }
}

interface WrittenStretch extends Written {
  /** What stands between the stretch and the next block. */
  after: string
}

/** By the first node of each. After a long time of editing, a word still costs no more than itself. */
const written = new WeakMap<Node, { stretch: Stretch; result: WrittenStretch }>()

function writeOnce(stretch: Stretch): WrittenStretch {
  const [first] = stretch.now
  // What an item means depends on its whole list.
  if (!first || stretch.list) return writeStretch(stretch)
  const known = written.get(first)
  if (known && isSameStretch(known.stretch, stretch)) return known.result
  const result = writeStretch(stretch)
  written.set(first, { stretch, result })
  return result
}

const isSameStretch = (a: Stretch, b: Stretch): boolean =>
  a.reading === b.reading &&
  a.previous === b.previous &&
  a.next === b.next &&
  a.was.length === b.was.length &&
  a.now.length === b.now.length &&
  a.now.every((node, at) => node === b.now[at])

function writeStretch(stretch: Stretch): WrittenStretch {
  const { was, now, previous, next, gapBefore, gapAfter, reading } = stretch
  if (now.every(isUnwritten)) return closeGap(stretch)
  const wideBefore = previous ? widened(gapBefore, reading) : gapBefore
  const wideAfter = next ? widened(gapAfter, reading) : gapAfter
  const tangled = writeTangled(stretch)
  if (tangled !== null) return { text: wideBefore + tangled, after: wideAfter, isExact: true }
  const inItems = writeItems(stretch)
  if (inItems) return inItems

  const nodesAround = [...(previous ? [previous.node] : []), ...now, ...(next ? [next.node] : [])]
  const shown = meaningOf(nodesAround)
  const fits = (before: string, text: string, after: string) =>
    meaningOfText(
      (previous ? previous.source + before : '') + text + after + (next?.source ?? ''),
      stretch,
    ) === shown

  const tried: string[] = []
  for (const text of formsOf(stretch)) {
    if (fits(gapBefore, text, gapAfter)) {
      return { text: gapBefore + text, after: gapAfter, isExact: true }
    }
    tried.push(text)
  }
  if (wideBefore !== gapBefore || wideAfter !== gapAfter) {
    const text = tried.find((form) => fits(wideBefore, form, wideAfter))
    if (text !== undefined) return { text: wideBefore + text, after: wideAfter, isExact: true }
  }
  const habits = habitsOf(was.map(({ source }) => source).join('\n'))
  const text = withLineEnds(plainMarkdown(inList(now, stretch), habits, false), reading)
  return { text: wideBefore + text, after: wideAfter, isExact: false }
}

/** Shorter ones are read back in no time. */
const MAY_BE_TANGLED = 3000

/** What takes too long to read back is written as it was typed. Null for all else. */
function writeTangled(stretch: Stretch): string | null {
  const { now, reading } = stretch
  if (now.reduce((size, { nodeSize }) => size + nodeSize, 0) < MAY_BE_TANGLED) return null
  const text = plainMarkdown(inList(now, stretch), habitsOf(''), true)
  return isTangled(text) ? withLineEnds(text, reading) : null
}

/** With at least one empty line. */
const widened = (gap: string, { eol }: Reading): string =>
  /\n[ \t]*\r?\n/.test(gap) ? gap : eol + eol

const numberOf = (item = '') => parseInt(item, 10)

const inList = (nodes: readonly Node[], { list, at, blocks }: Stretch): readonly Node[] => {
  if (!list || nodes.length === 0) return nodes
  const { start } = list.attrs
  // Some people write the same number before each item.
  const isCounted = typeof start === 'number' && numberOf(blocks[1]?.source) !== start
  const attributes = isCounted ? { ...list.attrs, start: start + at } : list.attrs
  return [list.type.create(attributes, nodes)]
}

function meaningOfText(text: string, { list, reading, blocks, now }: Stretch): string {
  const schema = (now[0] ?? blocks[0]?.node)?.type.schema
  const nodes = schema ? readPiece(text, reading.definitions, schema) : []
  return meaningOf(list ? nodes.flatMap((node) => (isList(node) ? node.children : node)) : nodes)
}

/** Nothing is left here: one gap stays, the first that keeps the neighbours apart. If none does, a comment can. */
function closeGap(stretch: Stretch): WrittenStretch {
  const { was, previous, next, gapBefore, gapAfter, tail, reading } = stretch
  const closed = (after: string) => ({ text: '', after, isExact: true })
  if (was.length === 0) return closed(next ? next.gap : tail)
  if (!previous) return closed(next ? gapBefore : '')
  if (!next) return closed(tail)
  const shown = meaningOf([previous.node, next.node])
  const wide = widened(gapAfter, reading)
  const gap = [gapAfter, gapBefore, wide].find(
    (between) => meaningOfText(previous.source + between + next.source, stretch) === shown,
  )
  if (gap !== undefined) return closed(gap)
  return { text: '', after: `${wide}<!-- -->${wide}`, isExact: false }
}

/** A list of which only some items changed. */
function writeItems({
  was,
  now,
  gapBefore,
  gapAfter,
  reading,
}: Stretch): WrittenStretch | undefined {
  // An empty line stands behind a list that ends the document.
  const [list, ...others] = now.filter((node) => !isUnwritten(node))
  const [old] = was
  if (was.length !== 1 || others.length > 0 || !old?.parts || !list?.sameMarkup(old.node)) {
    return undefined
  }
  const items = compose({ blocks: old.parts, nodes: list.children, tail: '', reading, list })
  const { start } = list.attrs
  // Only the first number counts: without its item, the others move up.
  const hasStart = typeof start !== 'number' || numberOf(items.text) === start
  return items.isExact && hasStart
    ? { text: gapBefore + items.text, after: gapAfter, isExact: true }
    : undefined
}

/** What the stretch can be written as, made only as far as it is needed. */
function* formsOf(stretch: Stretch): Generator<string> {
  const { was, now, previous, next, blocks, reading } = stretch
  const [only, ...others] = now.filter((node) => !isUnwritten(node))
  if (only && others.length === 0 && !was.some(({ node }) => isSame(node, only))) {
    const moved = blocks.find(({ node }) => isSame(node, only))
    if (moved) yield moved.source
  }
  const source = was.map((block, at) => (at > 0 ? block.gap : '') + block.source).join('')
  const habits = habitsOf(source || `${previous?.source ?? ''}\n${next?.source ?? ''}`)
  if (now.length > 1) habits.fences = true
  const nodesBefore = inList(
    was.map(({ node }) => node),
    stretch,
  )
  const nodesNow = inList(now, stretch)
  const labelled = withLabels(source, reading)
  const plain: string[] = []
  for (const asTyped of [true, false]) {
    const write = (nodes: readonly Node[]) =>
      withLineEnds(plainMarkdown(nodes, habits, asTyped), reading)
    const text = write(nodesNow)
    if (was.length > 0) yield* mergeWords(write(nodesBefore), text, source)
    if (was.length > 0 && labelled.text !== source) {
      for (const form of mergeWords(write(nodesBefore), text, labelled.text)) {
        yield labelled.restore(form)
      }
    }
    plain.push(text)
  }
  yield* plain
  if (now.some((node) => isList(node) || node.type.spec.code)) {
    yield withLineEnds(plainMarkdown(nodesNow, withOtherMarkers(habits), false), reading)
  }
}
