import { Fragment, type Node } from '@tiptap/pm/model'
import { changesBetween } from './markdown/changes'
import { meaningOf } from './markdown/meaning'
import { isUnwritten } from './markdown/plainBlanks'

/**
 * Another document with what Markdown cannot hold of the shown one: lines that are still empty, and blanks at the
 * end of others. Without them, somebody who is about to write there would go on in another block.
 */
export function keepUnwritten(shown: Node, next: Node): Node {
  const { emptyLines, passages } = passagesOf(shown)
  const blocks = passages.map(({ block }) => block)
  const nextBlocks = next.children.filter((node) => !isUnwritten(node))
  const result = [...emptyLines]
  let done = 0
  const keep = (end: number) => {
    for (const passage of passages.slice(done, end)) {
      result.push(passage.block, ...passage.emptyLines)
    }
    done = end
  }
  for (const change of changesBetween(blocks, nextBlocks, { isSame: createComparison() }) ?? []) {
    keep(change.from)
    const replaced = passages.slice(change.from, change.to)
    result.push(...nextBlocks.slice(change.newFrom, change.newTo))
    result.push(...replaced.flatMap((passage) => passage.emptyLines))
    done = change.to
  }
  keep(passages.length)
  return result.length > 0 ? next.copy(Fragment.from(result)) : next
}

interface Passage {
  block: Node
  /** Those behind the block. */
  emptyLines: Node[]
}

function passagesOf(document: Node): { emptyLines: Node[]; passages: Passage[] } {
  const emptyLines: Node[] = []
  const passages: Passage[] = []
  for (const node of document.children) {
    if (isUnwritten(node)) (passages.at(-1)?.emptyLines ?? emptyLines).push(node)
    else passages.push({ block: node, emptyLines: [] })
  }
  return { emptyLines, passages }
}

/** Whether two blocks read the same. Most are equal; what the others mean is found out once. */
function createComparison(): (a: Node, b: Node) => boolean {
  const meanings = new WeakMap<Node, string>()
  const meaning = (node: Node) => {
    const known = meanings.get(node) ?? meaningOf([node])
    meanings.set(node, known)
    return known
  }
  return (a, b) => a === b || a.eq(b) || meaning(a) === meaning(b)
}
