/** Names an element for good, so that the deployment finds it again when it joins two edits. */
const DATA_ID_ATTR = 'data-id'
/** On an element whose attributes two people set apart; its value names the conflict. */
const CONFLICT_ATTR = 'data-conflict'
/** Begins the names of the attributes that hold the two values. */
const CONFLICT_ATTR_PREFIX = 'data-conflict-'

export type ConflictSide = 'mine' | 'theirs'

interface StructuralConflictCandidate {
  attr: string
  mine: string
  theirs: string
}

export interface StructuralConflictNode {
  conflictId: string
  elementId?: string
  candidates: StructuralConflictCandidate[]
}

/** By conflict and attribute; what is missing means "mine". */
export type StructuralResolutionPicks = Readonly<
  Record<string, Readonly<Record<string, ConflictSide>>>
>

const conflictAttr = (attr: string, side: ConflictSide): string =>
  `${CONFLICT_ATTR_PREFIX}${attr}-${side}`

const TAG = /<[a-z][a-z0-9-]*([^>]*)>/gi
const CONFLICT = new RegExp(`(?<!\\w)${CONFLICT_ATTR}="([^"]*)"`)
const CANDIDATE = new RegExp(`^${CONFLICT_ATTR_PREFIX}([\\w-]+)-mine$`)
/** With the blanks before it. What stands between single quotes is stepped over whole. */
const ATTRIBUTE = /\s*([^\s"'=<>/]+)=(?:"([^"]*)"|'[^']*')/g

/** The name of the conflict that a tag is in; undefined for all other tags. */
const conflictOf = (attributes: string) => CONFLICT.exec(attributes)?.[1]

function readTag(attributes: string) {
  const values = Array.from(attributes.matchAll(ATTRIBUTE), ([, name = '', value]) => ({
    name,
    value,
  }))
  const valueOf = (wanted: string) =>
    values.find(({ name, value }) => name === wanted && value !== undefined)?.value
  const candidates = values.flatMap(({ name, value: mine }) => {
    const attr = CANDIDATE.exec(name)?.[1]
    const theirs = attr && valueOf(conflictAttr(attr, 'theirs'))
    return attr === undefined || mine === undefined || theirs === undefined
      ? []
      : [{ attr, mine, theirs }]
  })
  return { elementId: valueOf(DATA_ID_ATTR), candidates }
}

/** The elements of a merged page about which somebody has to decide, in the order of the page. */
export const parseStructuralConflicts = (mergedPage: string): StructuralConflictNode[] =>
  Array.from(mergedPage.matchAll(TAG)).flatMap(([, attributes = '']) => {
    const conflictId = conflictOf(attributes)
    if (!conflictId) return []
    const tag = readTag(attributes)
    return tag.candidates.length > 0 ? [{ conflictId, ...tag }] : []
  })

/** The merged page with the chosen values and without any mark of the conflicts. */
export const assembleStructuralResolution = (
  mergedPage: string,
  picks: StructuralResolutionPicks,
): string =>
  mergedPage.replace(TAG, (tag: string, attributes: string) => {
    const conflictId = conflictOf(attributes)
    return conflictId === undefined ? tag : resolveTag(tag, attributes, picks[conflictId])
  })

function resolveTag(
  tag: string,
  attributes: string,
  picks: StructuralResolutionPicks[string] = {},
): string {
  const missing = new Map(
    readTag(attributes).candidates.map(({ attr, mine, theirs }) => [
      attr,
      picks[attr] === 'theirs' ? theirs : mine,
    ]),
  )
  const written = attributes.replace(ATTRIBUTE, (whole: string, name: string, value?: string) => {
    if (name === CONFLICT_ATTR || name.startsWith(CONFLICT_ATTR_PREFIX)) return ''
    const chosen = missing.get(name)
    if (value === undefined || chosen === undefined) return whole
    missing.delete(name)
    return `${whole.slice(0, whole.indexOf('"'))}"${chosen}"`
  })
  const added = Array.from(missing, ([name, value]) => ` ${name}="${value}"`).join('')
  const opening = tag.slice(0, tag.length - attributes.length - 1)
  return `${opening}${written.replace(/\s*\/?$/, (end) => added + end)}>`
}
