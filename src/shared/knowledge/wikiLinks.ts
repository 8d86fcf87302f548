import {
  formatLoomwellPathForDisplay,
  isPrivateRootAlias,
  loomwellPathRootOf,
  PRIVATE_ROOT,
} from './pathRoots'

/** A link written as `[[target]]` or `[[target|label]]`. */
export interface WikiLink {
  target: string
  label: string
}

/** Inside a table the bar is escaped, which leaves a backslash at the end of the target. */
export const normalizeWikiLinkTarget = (target: string): string =>
  target.trim().replace(/\\$/, '').trimEnd()

export const normalizeWikiLinkMarkup = (markup: string): string => markup.replace(/\\\]\]$/, ']]')

/** Reads what stands between the brackets; null when it names no target. */
export function parseWikiLinkContent(content: string): WikiLink | null {
  const [written = '', ...rest] = normalizeWikiLinkTarget(content).split('|')
  const target = normalizeWikiLinkTarget(written)
  if (!target) return null
  return { target, label: rest.join('|').trim() || formatLoomwellPathForDisplay(target) }
}

/** Links into somebody's private root lead nowhere for others, so they are shown without an action. */
export function isPrivateRootWikiLinkTarget(target: string): boolean {
  const root = loomwellPathRootOf(target) ?? ''
  return root === PRIVATE_ROOT || isPrivateRootAlias(root)
}
