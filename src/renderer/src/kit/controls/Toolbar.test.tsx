/*
 * Walks through a toolbar by keyboard, then takes away the focused tool, and checks which one Tab
 * would reach.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { Toolbar } from './Toolbar'

const bar = (hasRedo: boolean) => (
  <Toolbar label="Text">
    <button>Undo</button>
    {hasRedo && <button>Redo</button>}
    <button>Bold</button>
  </Toolbar>
)
/**
 * The texts of all tools in the order of Tab; more than one entry would mean several stops.
 */
const stops = () =>
  screen
    .getAllByRole('button')
    .filter((tool) => tool.tabIndex === 0)
    .map((tool) => tool.textContent)

it('is one stop for Tab, at the tool where somebody was, also when that is gone', async () => {
  const { rerender } = render(bar(true))
  expect(stops()).toEqual(['Undo'])
  screen.getByText('Undo').focus()
  fireEvent.keyDown(screen.getByText('Undo'), { key: 'ArrowRight' })
  expect(document.activeElement?.textContent).toBe('Redo')
  expect(stops()).toEqual(['Redo'])
  rerender(bar(false))
  // Polled, because a `MutationObserver` settles the stop only after the removal.
  await expect.poll(stops).toEqual(['Undo'])
})
