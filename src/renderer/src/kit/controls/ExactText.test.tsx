/*
 * Renders 50,000 unseen characters, far above the limit for marks, and expects bracketed codes as
 * plain text in few elements.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { ExactText } from './ExactText'

it('tells each sign also in a text with more of them than a browser can mark', () => {
  const { container } = render(<ExactText text={'a\u202e'.repeat(50_000)} />)
  expect(container.textContent).toBe('a[U+202E]'.repeat(50_000))
  expect(container.querySelectorAll('*').length).toBeLessThan(10)
})
