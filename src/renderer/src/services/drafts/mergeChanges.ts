import { isRecord, recordOf } from '@shared/json/records'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { joinLines } from './joinLines'

/** The members that lead to a place in a record; an entry of a list counts by its name. */
export type Place = readonly string[]

export interface MergeOptions {
  /** What is always taken as a whole, since its parts make no sense without each other. */
  isWhole?(place: Place): boolean
  /** What people cannot change by hand. Where both have changed it, it is as the others left it. */
  isTheirs?(place: Place): boolean
  /** Hears of each other place that both have changed. The person's version stands there now. */
  onConflict?(place: Place): void
}

/**
 * Joins what a person has changed with what somebody else has changed meanwhile. Whatever only one of them
 * touched is as that one left it; a text that both touched is joined line by line. An entry of a list stays
 * when one removed it and the other changed it.
 */
export function mergeChanges<Value>(
  base: Value,
  mine: Value,
  theirs: Value,
  options: MergeOptions = {},
): Value {
  // Nothing but parts of the three comes together here, each in its place.
  return merge(base, mine, theirs, [], options) as Value
}

function merge(
  base: unknown,
  mine: unknown,
  theirs: unknown,
  place: Place,
  options: MergeOptions,
): unknown {
  if (hasSameContent(mine, base) || hasSameContent(mine, theirs)) return theirs
  if (hasSameContent(theirs, base)) return mine
  if (options.isTheirs?.(place)) return theirs
  if (!options.isWhole?.(place)) {
    // What both have added has no former state.
    if (isRecord(mine) && isRecord(theirs)) {
      return mergeRecords(recordOf(base), mine, theirs, place, options)
    }
    if (Array.isArray(mine) && Array.isArray(theirs)) {
      return mergeLists(Array.isArray(base) ? base : [], mine, theirs, place, options)
    }
    if (typeof base === 'string' && typeof mine === 'string' && typeof theirs === 'string') {
      return mergeTexts(base, mine, theirs, () => options.onConflict?.(place))
    }
  }
  options.onConflict?.(place)
  return mine
}

function mergeRecords(
  base: Record<string, unknown>,
  mine: Record<string, unknown>,
  theirs: Record<string, unknown>,
  place: Place,
  options: MergeOptions,
) {
  const names = new Set([...Object.keys(theirs), ...Object.keys(mine)])
  const members = [...names].map((name): [string, unknown] => [
    name,
    merge(base[name], mine[name], theirs[name], [...place, name], options),
  ])
  return Object.fromEntries(members.filter(([, value]) => value !== undefined))
}

/** By what an entry can be told from the others, also after it was changed. */
function nameOf(entry: unknown): string {
  if (!isRecord(entry)) return JSON.stringify(entry)
  const { id, value, pattern, to } = entry
  return String(id ?? value ?? pattern ?? to)
}

/** By their names. A second entry of the same name has its number behind it. */
function byName(list: readonly unknown[]): Map<string, unknown> {
  const entries = new Map<string, unknown>()
  const counts = new Map<string, number>()
  for (const entry of list) {
    const name = nameOf(entry)
    const count = (counts.get(name) ?? 0) + 1
    counts.set(name, count)
    entries.set(count === 1 ? name : `${name} (${count})`, entry)
  }
  return entries
}

/** In their order. What only the person has stands where it stood among its neighbours. */
function mergeLists(
  base: readonly unknown[],
  mine: readonly unknown[],
  theirs: readonly unknown[],
  place: Place,
  options: MergeOptions,
): unknown[] {
  const [before, own, others] = [byName(base), byName(mine), byName(theirs)]
  const joined = new Map<string, unknown>()
  for (const [name, entry] of others) {
    const isRemoved = before.has(name) && !own.has(name)
    if (isRemoved && hasSameContent(entry, before.get(name))) continue
    const merged = own.has(name)
      ? merge(before.get(name), own.get(name), entry, [...place, name], options)
      : entry
    joined.set(name, merged)
  }
  const order = [...joined.keys()]
  const names = [...own.keys()]
  names.forEach((name, index) => {
    const entry = own.get(name)
    if (others.has(name) || hasSameContent(entry, before.get(name))) return
    joined.set(name, entry)
    order.splice(placeAmong(order, names, index), 0, name)
  })
  return order.map((name) => joined.get(name))
}

/** Behind the nearest neighbour before it that is there; at the beginning of a list, before the next one. */
function placeAmong(order: readonly string[], names: readonly string[], index: number): number {
  const previous = names.slice(0, index).findLast((name) => order.includes(name))
  if (previous !== undefined) return order.indexOf(previous) + 1
  const next = names.slice(index + 1).find((name) => order.includes(name))
  return next === undefined ? order.length : order.indexOf(next)
}

function mergeTexts(base: string, mine: string, theirs: string, onConflict: () => void): string {
  const lines = joinLines(mine, base, theirs).flatMap(({ conflict, lines: own }) => {
    const joined = conflict ? besideAdded(conflict.base, own, conflict.theirs) : own
    if (!joined) onConflict()
    return joined ?? own
  })
  return lines.join('\n')
}

type Lines = readonly string[]

/** What one has added above or below lines that the other has changed. Null when both have changed them. */
function besideAdded(base: Lines, mine: Lines, theirs: Lines): Lines | null {
  // Whoever has added to the other's lines has seen them.
  if (mine.length > 0 && addedAround(mine, theirs)) return theirs
  if (theirs.length > 0 && addedAround(theirs, mine)) return mine
  const [added, own] = [addedAround(base, theirs), addedAround(base, mine)]
  if (added) return [...added.above, ...mine, ...added.below]
  return own && [...own.above, ...theirs, ...own.below]
}

function addedAround(before: Lines, after: Lines) {
  const start = after.length - before.length
  const isAt = (place: number) => before.every((line, index) => line === after[place + index])
  if (start < 0) return null
  if (isAt(0)) return { above: [], below: after.slice(before.length) }
  return isAt(start) ? { above: after.slice(0, start), below: [] } : null
}
