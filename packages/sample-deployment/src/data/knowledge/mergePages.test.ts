/*
 * Pins down the three outcomes of a page merge: separate fields combine, one field changed twice
 * is marked with both values, and colliding text gives null.
 */
import { expect, test } from 'vitest'
import { mergePages } from './mergePages.ts'

const page = (price: string, ticked = '', note = 'Ready') => `<main data-sync-root>
  <input data-id="price" value="${price}">
  <input type="checkbox" data-id="done"${ticked} />
  <p>${note}</p>
</main>`

test('two people who change different fields of a page both keep theirs', () => {
  // The order is mine, base, theirs: mine changes price and note, theirs ticks the box.
  const merged = mergePages(page('98', '', 'Soon'), page('99'), page('99', ' checked'))
  expect(merged).toEqual({ text: page('98', ' checked', 'Soon'), conflict: false })
})

test('one field that two people changed names both values', () => {
  const merged = mergePages(page('98'), page('99'), page('97'))
  expect(merged?.conflict).toBe(true)
  // The mark's id is new in every merge, so a fixed word replaces it before comparing.
  expect(merged?.text.replace(/data-conflict="[^"]+"/, 'data-conflict="id"')).toBe(
    page('97').replace(
      'value="97"',
      'value="97" data-conflict="id" data-conflict-value-mine="98" data-conflict-value-theirs="97"',
    ),
  )
})

test('a page whose text collides is left to the text', () => {
  expect(mergePages(page('99', '', 'Now'), page('99'), page('99', '', 'Never'))).toBeNull()
})
