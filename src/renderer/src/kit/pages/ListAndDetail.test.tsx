/*
 * Drives a small list by key and by removing the entry in use, and reads from the document where
 * the focus went.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { ListItemCard } from '../controls/ListItemCard'
import { ListAndDetail } from './ListAndDetail'

const list = (names: string[], chosen?: string) => (
  <ListAndDetail
    title="Plans"
    tools={<button type="button">New plan</button>}
    detailLabel="Plan"
    detail={chosen}
    empty={{ title: 'Select a plan', text: 'It is shown here.' }}
  >
    {names.map((name) => (
      <ListItemCard key={name} selected={name === chosen} action={<button>Delete {name}</button>}>
        {name}
      </ListItemCard>
    ))}
  </ListAndDetail>
)
const focused = () => document.activeElement?.textContent

it('moves through its entries by key', () => {
  render(list(['A', 'B', 'C'], 'A'))
  screen.getByRole('button', { name: 'A' }).focus()
  // Each key is pressed on whatever has the focus by then, so the keys form one path. It wraps at
  // both ends: down from C leads to A, and up from A to C.
  const places = ['ArrowDown', 'End', 'ArrowDown', 'ArrowUp', 'Home'].map((key) => {
    fireEvent.keyDown(document.activeElement ?? document.body, { key })
    return focused()
  })
  expect(places).toEqual(['B', 'C', 'A', 'C', 'A'])
})

it.each<[what: string, left: string[], chosen: string | undefined, next: string]>([
  ['what is shown instead', ['A', 'C'], 'A', 'A'],
  ['the entry in the same place', ['A', 'C'], undefined, 'C'],
  ['a tool of the list when it is empty', [], undefined, 'New plan'],
])('gives the focus of a removed entry to %s', async (_, left, chosen, next) => {
  const { rerender } = render(list(['A', 'B', 'C'], 'B'))
  // The focus is on a button beside the entry, which counts for the last entry before it: B, at
  // index 1. In A and C that index is C; in an empty list it finds nothing, so the first button
  // takes over.
  screen.getByRole('button', { name: 'Delete B' }).focus()
  rerender(list(left, chosen))
  // The focus moves in a frame after the list has changed, so it has to be waited for.
  await expect.poll(focused).toBe(next)
})
