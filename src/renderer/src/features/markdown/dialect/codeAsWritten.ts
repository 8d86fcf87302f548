import type { Nodes } from 'mdast'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'

const WIKI_LINK_AS_LINK = /\[((?:\\.|[^\]\\])+)\]\(#loomwell-wiki:([^)\s]+)\)/g

/** Wiki links became links line by line, before anybody knew of code and HTML. There they are text again. */
export function keepAsWritten(tree: Nodes): void {
  if (tree.type === 'code' || tree.type === 'inlineCode' || tree.type === 'html') {
    if (tree.value.includes('#loomwell-wiki:')) {
      tree.value = tree.value.replace(WIKI_LINK_AS_LINK, writtenLink)
    }
  } else if ('children' in tree) {
    tree.children.forEach(keepAsWritten)
  }
}

function writtenLink(link: string, escapedLabel: string, address: string): string {
  const label = escapedLabel.replace(/\\([\\[\]])/g, '$1')
  try {
    const target = decodeURIComponent(address)
    const isNamed = label !== formatLoomwellPathForDisplay(target)
    return isNamed ? `[[${target}|${label}]]` : `[[${target}]]`
  } catch {
    return link
  }
}
