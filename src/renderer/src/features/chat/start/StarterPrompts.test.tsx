/*
 * Checks that a preview ends when the prompts are unmounted under the pointer: no leave or blur
 * event is fired here, and onPreview must still get null last.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { StarterPrompts } from './StarterPrompts'

it('leaves no preview in the field when another chat comes on screen', () => {
  const onPreview = vi.fn()
  const { unmount } = render(<StarterPrompts onPreview={onPreview} onChoose={vi.fn()} />)
  fireEvent.click(screen.getByRole('button', { name: 'Find' }))
  fireEvent.pointerMove(screen.getByRole('button', { name: 'Compare two documents' }))
  expect(onPreview).toHaveBeenLastCalledWith(expect.stringMatching(/^Compare/))
  unmount()
  expect(onPreview).toHaveBeenLastCalledWith(null)
})
