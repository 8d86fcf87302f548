/*
 * Leads the pointer onto a titled button and off again, and checks what becomes of its `title`
 * meanwhile.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { TitleTooltips } from './TitleTooltips'

it('shows the title of what the pointer rests on in place of the browser, and gives it back', async () => {
  render(
    <>
      <button title="Close" />
      <p>Text</p>
      <TitleTooltips />
    </>,
  )
  const button = screen.getByRole('button', { name: 'Close' })
  fireEvent.pointerOver(button)
  // `findByRole` keeps trying for a second by default, which outlasts the rest of 500 ms.
  expect((await screen.findByRole('tooltip')).textContent).toBe('Close')
  expect(button.title).toBe('')
  expect(screen.getByRole('button', { name: 'Close' })).toBe(button)
  fireEvent.pointerOver(screen.getByText('Text'))
  expect(screen.queryByRole('tooltip')).toBeNull()
  // The whole markup is compared, so a borrowed `aria-label` left behind would fail, too.
  expect(button.outerHTML).toBe('<button title="Close"></button>')
})
