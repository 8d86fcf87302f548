/*
 * Checks that a list of a thousand entries draws few cards, yet keeps the words of all on the page
 * and lets keys reach both ends.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { ListItemCard } from '../controls/ListItemCard'
import { ListAndDetail } from './ListAndDetail'
import { LongList } from './LongList'

it('draws a few of many entries, among which keys, screen readers and the search of the browser find all', () => {
  const items = Array.from({ length: 1000 }, (_, at) => ({ id: `${at + 1}` }))
  render(
    <ListAndDetail title="Calls" detailLabel="Call" detail="" empty={{ title: '', text: '' }}>
      <LongList items={items} wordsOf={({ id }) => `Call ${id}`}>
        {({ id }) => <ListItemCard>Call {id}</ListItemCard>}
      </LongList>
    </ListAndDetail>,
  )
  // The first and the last piece of 20 are always drawn, which makes 40 cards; pieces between them
  // hold plain words until the browser reports them near.
  expect(screen.getAllByRole('button').length).toBeLessThan(50)
  expect(screen.getByRole('list').textContent?.match(/Call \d+/g)).toHaveLength(1000)

  screen.getByRole('button', { name: 'Call 1' }).focus()
  // This path stays within the first and the last piece, where entries are drawn and can take the
  // focus.
  const reached = ['ArrowDown', 'End', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'Home'].map((key) => {
    fireEvent.keyDown(document.activeElement ?? document.body, { key })
    return document.activeElement?.textContent
  })
  expect(reached).toEqual([2, 1000, 999, 998, 999, 1].map((id) => `Call ${id}`))
})
