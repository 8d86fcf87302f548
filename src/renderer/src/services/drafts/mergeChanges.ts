import { diff3Merge } from 'node-diff3'
import { isRecord } from '@shared/json/records'
import { hasSameContent } from '@renderer/kit/lib/sameContent'

/** The members that lead to a place in a record; an entry of a list counts by its name. */
export type Place = readonly string[]

export interface MergeOptions {
  /** What is always taken as a whole, since its parts make no sense without each other. */
  isWhole?(place: Place): boolean
  /** Hears of each place that both have changed. The person's version stands there now. */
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
  if (!options.isWhole?.(place)) {
    if (isRecord(base) && isRecord(mine) && isRecord(theirs)) {
      return mergeRecords(base, mine, theirs, place, options)
    }
    if (Array.isArray(base) && Array.isArray(mine) && Array.isArray(theirs)) {
      const joined = mergeLists(base, mine, theirs, place, options)
      if (joined) return joined
    }
    if (typeof base === 'string' && typeof mine === 'string' && typeof theirs === 'string') {
      const joined = joinLines(base, mine, theirs)
      if (joined !== null) return joined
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

/** By their names; null when these do not tell the entries apart. */
function byName(list: readonly unknown[]): Map<string, unknown> | null {
  const entries = new Map(list.map((entry) => [nameOf(entry), entry]))
  return entries.size === list.length ? entries : null
}

/** In their order. What the person has added follows the entry after which they put it. */
function mergeLists(
  base: readonly unknown[],
  mine: readonly unknown[],
  theirs: readonly unknown[],
  place: Place,
  options: MergeOptions,
): unknown[] | null {
  const [before, own, others] = [byName(base), byName(mine), byName(theirs)]
  if (!before || !own || !others) return null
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
  let previous = -1
  for (const [name, entry] of own) {
    if (!joined.has(name) && !others.has(name)) {
      if (hasSameContent(entry, before.get(name))) continue
      joined.set(name, entry)
      order.splice(previous < 0 ? order.length : previous + 1, 0, name)
    }
    previous = order.indexOf(name)
  }
  return order.map((name) => joined.get(name))
}

/** Null where both changed the same lines. */
function joinLines(base: string, mine: string, theirs: string): string | null {
  const lines = (text: string) => text.split('\n')
  const regions = diff3Merge(lines(mine), lines(base), lines(theirs))
  const joined = regions.flatMap(({ ok }) => ok ?? [])
  return regions.some(({ conflict }) => conflict) ? null : joined.join('\n')
}
