import { combineTransactionSteps, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'
import { isTakenIn } from './isTakenIn'

const isListPair = (first: Node | null, second: Node | null) =>
  first !== null && first.type === second?.type && first.type.name.endsWith('List')

/** Lists that became neighbours read as one in Markdown. Those that stood side by side before stay apart. */
export function joinNeighbouringLists(
  change: Transaction,
  { before, mapping }: Transform,
): Transaction {
  const toBefore = mapping.invert()
  const wereNeighbours = (place: number) => {
    const [start, end] = [toBefore.map(place, -1), toBefore.map(place, 1)]
    const { nodeBefore, nodeAfter } = before.resolve(start)
    return start === end && isListPair(nodeBefore, nodeAfter)
  }
  const joints: number[] = []
  change.doc.forEach((list, place, at) => {
    if (isListPair(change.doc.maybeChild(at - 1), list) && !wereNeighbours(place)) {
      joints.push(place)
    }
  })
  for (const place of joints.toReversed()) change.join(place)
  return change
}

/** Two lists with nothing left between them become one. */
export const JoinLists = Extension.create({
  name: 'joinLists',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, { doc: before }, { doc, tr }) {
        const isEdited = transactions.some((each) => each.docChanged && !isTakenIn(each))
        // New lists stay as they came.
        if (!isEdited || doc.childCount > before.childCount) return null
        const change = joinNeighbouringLists(tr, combineTransactionSteps(before, [...transactions]))
        return change.docChanged ? change : null
      },
    }),
  ],
})
