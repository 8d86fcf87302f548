import type { Nodes } from 'hast'
import { raw } from 'hast-util-raw'

/** Whatever walks through a tree fails in one that is much deeper, and nobody writes such a text by hand. */
const MAX_DEPTH = 256

const TAG = /<(\/?)([a-z][^\s/>]*)/gi
/** Never one within the other, whether or not they are closed. */
const SIDE_BY_SIDE =
  /^(?:area|br|col|dd|dt|embed|hr|img|input|li|link|meta|option|p|param|source|t[dhr]|tbody|tfoot|thead|track|wbr)$/i

/** Makes elements of the HTML in a text. Tags that lie too deep in it stay as they are written. */
export function readHtml(tree: Nodes): Nodes {
  let depth = 0
  function limit(node: Nodes): void {
    if ('children' in node) node.children.forEach(limit)
    if (node.type !== 'raw') return
    node.value = node.value.replace(TAG, (tag, slash: string, name: string) => {
      if (SIDE_BY_SIDE.test(name)) return tag
      const isTooDeep = depth >= MAX_DEPTH + (slash ? 1 : 0)
      depth = slash ? Math.max(0, depth - 1) : depth + 1
      return isTooDeep ? `&lt;${tag.slice(1)}` : tag
    })
  }
  limit(tree)
  return raw(tree)
}
