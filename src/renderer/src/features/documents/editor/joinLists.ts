import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'

const isListPair = (first: Node, second: Node) =>
  first.type === second.type && first.type.name.endsWith('List')

/** Lists that became neighbours read as one in Markdown. Those that stood side by side before stay apart. */
export function joinNeighbouringLists(change: Transaction, before: Node): Transaction {
  const wereNeighbours = (first: Node, second: Node) =>
    before.children.some((node, at) => node === first && before.maybeChild(at + 1) === second)
  let end = change.doc.content.size
  for (let at = change.doc.childCount - 1; at > 0; at -= 1) {
    const [first, second] = [change.doc.child(at - 1), change.doc.child(at)]
    end -= second.nodeSize
    if (!isListPair(first, second) || wereNeighbours(first, second)) continue
    change.join(end)
    // The next block counted is both in one, without the end of the first and the start of the second.
    end += second.nodeSize - 2
  }
  return change
}

/** Two lists with nothing left between them become one. */
export const JoinLists = Extension.create({
  name: 'joinLists',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, tr }) {
        // Fewer blocks than before, or as many in another order.
        const hasMoved = transactions.some(({ docChanged }) => docChanged)
        if (!hasMoved || doc.childCount > before.doc.childCount) return null
        const change = joinNeighbouringLists(tr, before.doc)
        return change.docChanged ? change : null
      },
    }),
  ],
})
