/*
 * Drives the conflict panels and the badge through what a person clicks and types. The helpers
 * build inputs that carry conflict attributes, and showPanel returns the spy that receives the
 * resolved content. Panels are rendered through ResolveConflictPanel, so its choice between fields
 * and plain text is tested too.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { DocumentConflict } from '@renderer/services/loomwell/knowledge/documentClient'
import { OpenConflictsBadge } from './OpenConflictsBadge'
import { ResolveConflictPanel } from './ResolveConflictPanel'

const field = (id: string, attributes: string) =>
  `<input data-id="${id}" value="1" data-conflict="${id}-conflict" ${attributes}>`
const VALUES = 'data-conflict-value-mine="1" data-conflict-value-theirs="2"'

function showPanel(tier: 'text' | 'structural', mergedContent: string) {
  const onResolve = vi.fn()
  const rest = { error: '', onResolve, onLoadLatest: () => undefined }
  render(<ResolveConflictPanel {...{ tier, mergedContent }} {...rest} />)
  return onResolve
}
const resolve = () => fireEvent.click(screen.getByRole('button', { name: 'Resolve' }))

it('keeps my value of every field for which nobody chose the other', () => {
  const onResolve = showPanel('structural', field('price', VALUES) + field('date', VALUES))
  // Radios come as mine and theirs for price, then for date. The second one is therefore theirs of
  // price, while date stays untouched and keeps 1.
  const [, theirs] = screen.getAllByRole('radio')
  if (theirs) fireEvent.click(theirs)
  resolve()
  expect(onResolve).toHaveBeenCalledWith(
    '<input data-id="price" value="2"><input data-id="date" value="1">',
  )
})

// The first case has complete values but the wrong tier; the second has the right tier but lacks
// their value. Both end at the textarea.
it.each([
  ['text', field('price', VALUES)],
  ['structural', field('price', 'data-conflict-value-mine="1"')],
] as const)('shows the text of a merge (%s) that names no fields', (tier, merged) => {
  const onResolve = showPanel(tier, merged)
  const text = screen.getByRole('textbox', { name: 'Resolve conflict' })
  // The marker keeps Resolve disabled, so the first click reaches nobody. A line of ======= alone
  // does not block it, which leaves exactly one call.
  fireEvent.change(text, { target: { value: 'a\n<<<<<<< mine' } })
  resolve()
  fireEvent.change(text, { target: { value: 'a\n=======' } })
  resolve()
  expect(onResolve.mock.calls).toEqual([['a\n=======']])
})

it('leads to the first marked region', () => {
  showPanel('text', 'before\n<<<<<<< mine\na\n=======\nb\n>>>>>>> theirs\n')
  const text = screen.getByRole<HTMLTextAreaElement>('textbox')
  // The caret stands at index 7, right after "before" and its line break.
  expect(text.value.slice(text.selectionStart)).toMatch(/^<<<<<<< mine/)
})

it('names everybody whose change is still open, and opens the newest', () => {
  // One actor for each fallback: a label, an empty label with an id, and no actor at all.
  const actors = [{ id: 'u-1', label: 'Reviewer' }, { id: 'u-2', label: '' }, undefined]
  const conflicts = actors.map(
    (actor, index) => ({ conflict_id: `${index}`, actor }) as DocumentConflict,
  )
  const onOpen = vi.fn()
  render(<OpenConflictsBadge conflicts={conflicts} onOpen={onOpen} />)
  const name = '3 unresolved conflicts (Reviewer, u-2, someone) — click to resolve the most recent'
  fireEvent.click(screen.getByRole('button', { name }))
  expect(onOpen).toHaveBeenCalledWith(conflicts[2])
})
