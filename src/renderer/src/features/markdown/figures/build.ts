import type { Element, ElementContent, Nodes, Properties } from 'hast'

type Children = readonly (ElementContent | string | false | undefined)[]

/** An element with its classes; strings become text, never markup. */
export const box = (
  tagName: string,
  classes: string,
  children: Children = [],
  properties: Properties = {},
): Element => ({
  type: 'element',
  tagName,
  properties: { ...(classes && { className: classes.split(' ') }), ...properties },
  children: children.flatMap((child): ElementContent[] => {
    if (child === undefined || child === false) return []
    return [typeof child === 'string' ? { type: 'text', value: child } : child]
  }),
})

/** What an author gave an attribute; nothing when it is empty. */
export const attribute = (element: Element, name: string): string | undefined =>
  String(element.properties[name] ?? '').trim() || undefined

/** What stands behind each number. A blank before it is meant: "9 W", but "9%". */
export const unitOf = (element: Element): string =>
  attribute(element, 'unit') ? String(element.properties['unit']).trimEnd() : ''

const joinText = (node: Nodes): string => {
  if (node.type === 'text') return node.value
  return 'children' in node ? node.children.map(joinText).join('') : ''
}
export const textOf = (node: Nodes): string => joinText(node).trim()

export const isTag = (node: Nodes | undefined, tagName: string): node is Element =>
  node?.type === 'element' && node.tagName === tagName

export const childrenOf = (element: Element, tagName: string): Element[] =>
  element.children.filter((child) => isTag(child, tagName))

/** The list when all of its parts are there, else nothing: half a figure would tell something wrong. */
export const complete = <T>(parts: readonly (T | undefined)[]): T[] | undefined => {
  const present = parts.filter((part) => part !== undefined)
  return present.length === parts.length ? present : undefined
}
