/*
 * Merges two edits of an HTML page against their common base, text and named tags apart. Each tag
 * with a `data-id` gives way to a placeholder that holds only its id, so changed attributes cannot
 * collide in the line-based text merge. Afterwards each placeholder is filled from the three
 * versions of its tag, attribute by attribute where both sides changed it.
 */
import { newId } from '../../ids.ts'
import { mergeTexts } from './merge.ts'

/** An opening tag that keeps its identity through every edit of the page. */
const NAMED_TAG = /<[a-z][\w-]*\s(?:[^>]*?\s)?data-id="([^"]+)"[^>]*>/gi
/**
 * An attribute without a value, such as `checked`, is captured as undefined, which keeps it apart
 * from an empty value when the tag is written again.
 */
const ATTRIBUTE = /\s([\w:-]+)(?:="([^"]*)")?/g

const placeOf = (id: string) => `<named-element ${id}>`
const PLACE = /<named-element ([^>]*)>/g

/** A page with a place for every named tag, so that text and state are merged apart. */
function takeApart(page: string) {
  const tags = new Map<string, string>()
  const text = page.replace(NAMED_TAG, (tag, id: string) => {
    // Ids have to be unique within a page: of a repeated one only the last tag is kept, and it
    // fills every place.
    tags.set(id, tag)
    return placeOf(id)
  })
  return { tags, text }
}

const attributesOf = (tag: string) =>
  new Map(Array.from(tag.matchAll(ATTRIBUTE), ([, name = '', value]) => [name, value] as const))

function mergeTag(mine: string, base: string, theirs: string): { tag: string; conflict: boolean } {
  const [ours, old, others] = [mine, base, theirs].map(attributesOf)
  if (!ours || !old || !others) return { tag: theirs, conflict: false }
  const merged = new Map(others)
  const candidates: [string, string][] = []
  // Attributes that only theirs has need no visit, since `merged` starts as a copy of theirs.
  for (const name of new Set([...ours.keys(), ...old.keys()])) {
    const value = ours.get(name)
    // Presence is compared too, because a missing attribute and one without a value both read as
    // undefined.
    const isMine = ours.has(name) !== old.has(name) || value !== old.get(name)
    if (!isMine) continue
    const isTheirs = others.has(name) !== old.has(name) || others.get(name) !== old.get(name)
    // Theirs stays in the attribute itself: base 99, mine 98 and theirs 97 keep 97 and add both
    // values as marks.
    if (isTheirs && others.get(name) !== value) {
      candidates.push([`data-conflict-${name}-mine`, value ?? ''])
      candidates.push([`data-conflict-${name}-theirs`, others.get(name) ?? ''])
    } else if (ours.has(name)) merged.set(name, value)
    else merged.delete(name)
  }
  const marks = candidates.length > 0 ? [['data-conflict', newId()] as const, ...candidates] : []
  const written = [...merged, ...marks].map(([name, value]) =>
    value === undefined ? ` ${name}` : ` ${name}="${value}"`,
  )
  const [opening = ''] = /^<[\w-]+/.exec(theirs) ?? []
  const end = theirs.endsWith('/>') ? ' />' : '>'
  return { tag: opening + written.join('') + end, conflict: candidates.length > 0 }
}

/** Joins two edits of a live page field by field; null when more than its fields collide. */
export function mergePages(mine: string, base: string, theirs: string) {
  if (![mine, base, theirs].every((page) => page.includes('data-sync-root'))) return null
  const parts = [mine, base, theirs].map(takeApart)
  const [ours, old, others] = parts
  if (!ours || !old || !others) return null
  const page = mergeTexts(ours.text, old.text, others.text)
  if (page.conflict) return null
  let conflict = false
  const text = page.text.replace(PLACE, (_place, id: string) => {
    const [own, before, other] = parts.map(({ tags }) => tags.get(id))
    // Theirs stands when mine did not change the tag; a tag that only one side has is taken from
    // that side.
    if (own === undefined || other === undefined || own === before) return other ?? own ?? ''
    // Mine stands when theirs is unchanged or equal, or when both added the id and there is no
    // base to compare with.
    if (other === before || other === own || before === undefined) return own
    const merged = mergeTag(own, before, other)
    conflict ||= merged.conflict
    return merged.tag
  })
  return { text, conflict }
}
