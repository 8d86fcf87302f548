import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { ReplaceAroundStep, ReplaceStep } from '@tiptap/pm/transform'
import { changesBetween } from './markdown/changes'

/** In milliseconds, for the blocks or words within one node; a comparison that takes longer replaces them all. */
const TIME_LIMIT_MS = 50

/**
 * Turns the document into another one, word by word: the caret and the steps to undo stay where nothing changed,
 * also between two changes. Null when the documents are equal.
 */
export function replaceDifference(state: EditorState, next: Node): Transaction | null {
  if (state.doc.eq(next)) return null
  const change = state.tr
  changeChildren(change, state.doc, next, 0)
  if (change.doc.eq(next)) return change
  // Half-way, some documents are not allowed by the schema.
  return state.tr.replaceWith(0, state.doc.content.size, next.content)
}

const isSame = (a: Node, b: Node): boolean => a === b || a.eq(b)

const sizeOf = (nodes: readonly Node[]): number =>
  nodes.reduce((sum, { nodeSize }) => sum + nodeSize, 0)

/** The last change comes first, so that the places before it hold. */
function changeChildren(change: Transaction, old: Node, next: Node, start: number) {
  const [was, now] = [piecesOf(old), piecesOf(next)]
  const all = [{ from: 0, to: was.length, newFrom: 0, newTo: now.length }]
  const stretches = changesBetween(was, now, { isSame, timeLimit: TIME_LIMIT_MS }) ?? all
  const changeStretch = old.isTextblock ? changeWords : changeBlocks
  for (const { from, to, newFrom, newTo } of stretches.reverse()) {
    const position = start + sizeOf(was.slice(0, from))
    changeStretch(change, was.slice(from, to), now.slice(newFrom, newTo), position)
  }
}

/** Blocks, or the words of one. */
function piecesOf(node: Node): readonly Node[] {
  if (!node.isTextblock) return node.children
  return node.children.flatMap((child) => {
    const words = [...(child.text ?? '').matchAll(/\s+|\S+/g)]
    if (words.length < 2) return child
    return words.map(({ 0: word, index }) => child.cut(index, index + word.length))
  })
}

function replace(change: Transaction, from: number, to: number, content: Fragment) {
  if (from < to || content.size > 0) {
    change.maybeStep(new ReplaceStep(from, to, new Slice(content, 0, 0)))
  }
}

function changeWords(
  change: Transaction,
  was: readonly Node[],
  now: readonly Node[],
  position: number,
) {
  const [old, next] = [Fragment.from(was), Fragment.from(now)]
  const start = old.findDiffStart(next) ?? 0
  const end = old.findDiffEnd(next) ?? { a: old.size, b: next.size }
  // Repeated letters can make the two ends overlap.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  const content = next.cut(start, end.b + overlap)
  replace(change, position + start, position + end.a + overlap, content)
}

function changeBlocks(
  change: Transaction,
  was: readonly Node[],
  now: readonly Node[],
  position: number,
) {
  const partners = findPartners(was, now)
  let end = position + sizeOf(was)
  let [at, newEnd] = [end, now.length]
  for (const [index, block] of [...was.entries()].reverse()) {
    at -= block.nodeSize
    const partner = partners.get(index)
    const next = partner === undefined ? undefined : now[partner]
    if (partner === undefined || !next) continue
    replace(change, at + block.nodeSize, end, Fragment.from(now.slice(partner + 1, newEnd)))
    changeBlock(change, block, next, at)
    end = at
    newEnd = partner
  }
  replace(change, position, end, Fragment.from(now.slice(0, newEnd)))
}

function changeBlock(change: Transaction, old: Node, next: Node, at: number) {
  const end = at + old.nodeSize
  if (old.isAtom || next.isAtom || !next.type.validContent(old.content)) {
    return replace(change, at, end, Fragment.from(next))
  }
  if (!old.sameMarkup(next)) {
    const frame = new Slice(Fragment.from(next.copy()), 0, 0)
    change.maybeStep(new ReplaceAroundStep(at, end, at + 1, end - 1, frame, 1, true))
  }
  changeChildren(change, old, next, at + 1)
}

/** Which new block each old one has become: one with the same words, else the one in its place. */
function findPartners(was: readonly Node[], now: readonly Node[]): Map<number, number> {
  const partners = new Map<number, number>()
  const rewritten =
    was.length === now.length
      ? []
      : changesBetween(was, now, { isSame: hasSameWords, timeLimit: TIME_LIMIT_MS })
  let [at, newAt] = [0, 0]
  const pairUpTo = (end: number, newEnd: number) => {
    while (at < end && newAt < newEnd) partners.set(at++, newAt++)
    ;[at, newAt] = [end, newEnd]
  }
  for (const { from, to, newFrom, newTo } of rewritten ?? []) {
    pairUpTo(from, newFrom)
    pairUpTo(to, newTo)
  }
  pairUpTo(was.length, now.length)
  return partners
}

/** At least half of the shorter text stands in the other one, too. */
function hasSameWords(a: Node, b: Node): boolean {
  const [shorter = [], longer = []] = [a, b]
    .map(({ textContent }) => textContent.split(/\s+/))
    .sort((one, other) => one.length - other.length)
  const known = new Set(longer)
  return shorter.filter((word) => known.has(word)).length * 2 >= shorter.length
}
