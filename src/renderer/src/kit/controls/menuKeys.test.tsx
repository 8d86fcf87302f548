/*
 * Drives a real menu by keys alone: opening it from its button, jumping by first letter, and
 * closing it from outside.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { FloatingMenuItem } from './FloatingMenu'
import { MenuButton } from './MenuButton'
import { openMenusByArrowKeys } from './menuKeys'
import { closeFloatingLayers } from './useFloatingLayer'

/**
 * Goes to whatever has the focus, so each letter is searched from the item that the one before
 * reached.
 */
const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })
const focusedText = () => document.activeElement?.textContent

it('is opened by an arrow key, searched by letters, and gives the focus back when something else opens', () => {
  const stop = openMenusByArrowKeys(document)
  render(
    <MenuButton label="Actions" icon="…">
      {['Rename', 'Move', 'Remove', 'Émile'].map((name) => (
        <FloatingMenuItem key={name} onSelect={vi.fn()}>
          {name}
        </FloatingMenuItem>
      ))}
    </MenuButton>,
  )
  const button = screen.getByRole('button', { name: 'Actions' })
  button.focus()
  press('ArrowDown')
  expect(focusedText()).toBe('Rename')
  const reached = ['r', 'R', 'm', 'x', 'e'].map((letter) => {
    press(letter)
    return focusedText()
  })
  // From Rename, `r` goes on to Remove and `R` around to Rename again; `x` finds nothing and stays
  // on Move, and `e` finds É.
  expect(reached).toEqual(['Remove', 'Rename', 'Move', 'Move', 'Émile'])
  act(closeFloatingLayers)
  expect(screen.queryByRole('menu')).toBeNull()
  expect(document.activeElement).toBe(button)
  // The listener sits on the document, which outlives the rendered menu.
  stop()
})
