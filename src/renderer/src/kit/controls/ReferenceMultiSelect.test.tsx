/*
 * Tests `ReferenceMultiSelect` with a parent that does what the picker leaves to it: it holds the
 * query, the open state and the picks, and filters the options. Focusing the field opens the
 * panel, and keys go to whatever has the focus, so the order of steps within a test matters.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { AppModal } from './AppModal'
import { ReferenceMultiSelect } from './ReferenceMultiSelect'

/**
 * Twelve names, two more than show without a query. Each contains an "e", so that one letter
 * matches them all.
 */
const SPACES = ['Design', 'Sales', ...Array.from({ length: 10 }, (_, at) => `Team ${at}`)]

function Spaces({ hasTokens = false }) {
  const [open, setOpen] = useState(false)
  const [query, setQuery] = useState('')
  const [picked, setPicked] = useState<readonly string[]>(['Sales'])
  const remove = (name: string) => setPicked((all) => all.filter((each) => each !== name))
  return (
    <ReferenceMultiSelect
      id="spaces"
      open={open}
      query={query}
      selectedLabel={`${picked.length} Selected`}
      tokens={
        hasTokens
          ? picked.map((name) => ({ key: name, label: name, onRemove: () => remove(name) }))
          : undefined
      }
      placeholder="Space"
      searchLabel="Find a space"
      filterLabel="Filter"
      panelLabel="Spaces"
      clearLabel="Clear"
      emptyLabel="No matches."
      options={SPACES.filter((name) => name.includes(query.trim())).map((name) => ({
        key: name,
        label: name,
        checked: picked.includes(name),
        onChange: (checked) => (checked ? setPicked([...picked, name]) : remove(name)),
      }))}
      disabled={false}
      onOpen={() => setOpen(true)}
      onClose={() => setOpen(false)}
      onQueryChange={setQuery}
    />
  )
}

const field = () => screen.getByRole<HTMLInputElement>('combobox')
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const rows = () => screen.queryAllByRole('checkbox')
const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })

it('shows ten until something is typed, and then all that match', () => {
  render(<Spaces />)
  expect(screen.getByText('1 Selected')).toBeTruthy()
  // A direct `focus()` changes state outside `fireEvent`, so it needs its own `act`.
  act(() => field().focus())
  expect(screen.queryByText('1 Selected')).toBeNull()
  expect(rows()).toHaveLength(10)
  expect(screen.getByText('Showing 10 results. Filter to find more.')).toBeTruthy()
  type('e')
  // The limit of ten holds only for an empty query, so all twelve show.
  expect(rows()).toHaveLength(SPACES.length)
  type('Nowhere')
  expect(screen.getByText('No matches.')).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Clear' }))
  expect(document.activeElement).toBe(field())
  fireEvent.pointerDown(document.body)
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('can be used by keyboard inside a dialog, which Escape leaves open', () => {
  const onClose = vi.fn()
  render(
    <AppModal ariaLabel="Node" onClose={onClose}>
      <Spaces />
    </AppModal>,
  )
  act(() => field().focus())
  press('ArrowDown')
  // No row has the focus at first, so it takes two presses from the field to reach the second row.
  press('ArrowDown')
  expect(document.activeElement).toBe(screen.getByRole('checkbox', { name: 'Sales' }))
  press('Escape')
  // The field has the focus again, yet the panel stays closed: a focus that the picker gives back
  // itself doesn't count as opening it.
  expect(screen.queryByRole('dialog', { name: 'Spaces' })).toBeNull()
  expect(document.activeElement).toBe(field())
  expect(onClose).not.toHaveBeenCalled()
})

it('holds what was picked as chips, and takes the last one back by Backspace', () => {
  render(<Spaces hasTokens />)
  type('Des')
  fireEvent.click(screen.getByRole('checkbox'))
  // The query is still "Des", so Backspace belongs to the text and no chip goes.
  fireEvent.keyDown(field(), { key: 'Backspace' })
  expect(screen.getByRole('button', { name: 'Remove Design' })).toBeTruthy()
  type('')
  // With an empty query it takes the last chip. That is Design, as new picks are added after
  // Sales.
  fireEvent.keyDown(field(), { key: 'Backspace' })
  expect(screen.queryByRole('button', { name: 'Remove Design' })).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: 'Remove Sales' }))
  expect(screen.queryByRole('button', { name: /^Remove/ })).toBeNull()
})

it('ticks a row by Enter, and takes what is typed next as another search', () => {
  render(<Spaces />)
  act(() => field().focus())
  type('Design')
  press('ArrowDown')
  press('Enter')
  expect(screen.getByRole<HTMLInputElement>('checkbox', { name: 'Design' }).checked).toBe(true)
  // The key event types nothing here, so "Design" stays in the field, selected from 0 to 6. In a
  // browser the letter would then replace it.
  press('S')
  expect(document.activeElement).toBe(field())
  expect([field().selectionStart, field().selectionEnd]).toEqual([0, 'Design'.length])
})
