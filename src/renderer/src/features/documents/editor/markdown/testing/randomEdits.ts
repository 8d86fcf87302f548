import type { Node } from '@tiptap/pm/model'
import { EditorState, type Transaction } from '@tiptap/pm/state'
import { joinNeighbouringLists } from '../../joinLists'
import { schema } from './schema'

/** The same numbers for the same seed, from 0 to 1. */
export function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return state / 2 ** 31
  }
}

interface Line {
  node: Node
  /** Where its content begins. */
  start: number
}

function linesOf(document: Node): Line[] {
  const lines: Line[] = []
  document.descendants((node, position) => {
    if (node.isTextblock && node.childCount > 0) lines.push({ node, start: position + 1 })
  })
  return lines
}

interface Place extends Line {
  /** Somewhere in the line. */
  position: number
  /** The end of a word there. */
  wordEnd: number
  pick: <Item>(items: readonly Item[]) => Item
  lines: readonly Line[]
}

/** A word behind a link does not belong to it. */
const typeWord = (change: Transaction, { wordEnd }: Place) =>
  change
    .insertText(' zebra', wordEnd)
    .removeMark(wordEnd, wordEnd + ' zebra'.length, schema.marks['link'])

/** What people do to a text. */
const EDITS = {
  word: typeWord,
  deletion: (change: Transaction, { position }: Place) => change.delete(position, position + 1),
  bold: (change: Transaction, { position, start, node }: Place) =>
    node.type.spec.code
      ? change
      : change.addMark(
          position,
          Math.min(position + 6, start + node.content.size),
          schema.mark('bold'),
        ),
  split: (change: Transaction, { position }: Place) => change.split(position),
  twoPlaces(change: Transaction, place: Place) {
    typeWord(change, place)
    const other = place.pick(place.lines)
    return other.start === place.start
      ? change
      : change.insertText('quagga ', change.mapping.map(other.start, 1))
  },
  removal(change: Transaction, { position }: Place) {
    const block = change.doc.resolve(position)
    return change.delete(block.before(1), block.after(1))
  },
  move(change: Transaction, { position, pick }: Place) {
    const from = change.doc.resolve(position)
    const block = change.doc.child(from.index(0))
    change.delete(from.before(1), from.after(1))
    const places: number[] = []
    change.doc.forEach((_, offset) => places.push(offset))
    return change.insert(pick(places), block)
  },
}

export type EditKind = keyof typeof EDITS
export const EDIT_KINDS = Object.keys(EDITS).filter((kind): kind is EditKind => kind in EDITS)

/** Undefined where the edit is impossible. */
export function editAtRandom(
  document: Node,
  kind: EditKind,
  random: () => number,
): Node | undefined {
  const pick = <Item>(items: readonly Item[]): Item => {
    const item = items[Math.floor(random() * items.length)]
    if (item === undefined) throw new RangeError('Nothing to pick from')
    return item
  }
  const lines = linesOf(document)
  const line = pick(lines)
  const { node, start } = line
  const offset = Math.floor(random() * (node.content.size - 1))
  const text = node.textBetween(0, node.content.size, '\0', '\0')
  const blank = text.slice(offset).search(/\s/)
  const wordEnd = start + (blank === -1 ? node.content.size : offset + blank)
  try {
    const change = EDITS[kind](EditorState.create({ doc: document }).tr, {
      ...line,
      position: start + offset,
      wordEnd,
      pick,
      lines,
    })
    if (kind === 'removal' || kind === 'move') joinNeighbouringLists(change, change)
    change.doc.check()
    return change.docChanged ? change.doc : undefined
  } catch (error) {
    if (error instanceof RangeError) return undefined
    throw error
  }
}
