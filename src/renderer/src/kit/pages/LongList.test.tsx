import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { ListItemCard } from '../controls/ListItemCard'
import { ListAndDetail } from './ListAndDetail'
import { LongList } from './LongList'

it('draws a few of thousands, among which keys, screen readers and the search of the browser find all', () => {
  const items = Array.from({ length: 5000 }, (_, at) => ({ id: `${at + 1}` }))
  render(
    <ListAndDetail title="Calls" detailLabel="Call" detail="" empty={{ title: '', text: '' }}>
      <LongList items={items} wordsOf={({ id }) => `Call ${id}`}>
        {({ id }) => <ListItemCard>Call {id}</ListItemCard>}
      </LongList>
    </ListAndDetail>,
  )
  expect(screen.getAllByRole('button').length).toBeLessThan(50)
  expect(screen.getByRole('list').textContent?.match(/Call \d+/g)).toHaveLength(5000)

  screen.getByRole('button', { name: 'Call 1' }).focus()
  const places = ['ArrowDown', 'End', 'ArrowUp', 'ArrowUp', 'ArrowDown', 'Home'].map((key) => {
    fireEvent.keyDown(document.activeElement ?? document.body, { key })
    const entry = document.activeElement?.closest('[role=listitem]')
    return ['aria-posinset', 'aria-setsize'].map((name) => Number(entry?.getAttribute(name)))
  })
  expect(places).toEqual([2, 5000, 4999, 4998, 4999, 1].map((place) => [place, 5000]))
})
