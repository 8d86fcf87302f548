import type { Nodes } from 'mdast'

/** "Two -- three" and "two--three", but neither "--json" nor a longer run of dashes. */
export const convertDoubleDashToEmDash = (text: string): string =>
  text.replace(/(?<!-)(\s)--(\s)(?!-)/g, '$1—$2').replace(/(?<![-\s])--(?![-\s])/g, '—')

const LINKS = new Set(['link', 'linkReference', 'definition'])

export function convertDashes(tree: Nodes): void {
  if (tree.type === 'text') {
    if (tree.value.includes('--')) tree.value = convertDoubleDashToEmDash(tree.value)
  } else if ('children' in tree && !LINKS.has(tree.type)) {
    tree.children.forEach(convertDashes)
  }
}
