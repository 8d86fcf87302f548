/*
 * Renders texts and checks which parts become links, and that the visible text stays the same to
 * the letter.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { LinkifiedText } from './LinkifiedText'

// Null stands for a text that must come out without links.
it.each([
  ['See (https://a.example/x). Bye', 'See ([https://a.example/x]). Bye'],
  ['https://a.example https://b.example/?q=1!', '[https://a.example/] [https://b.example/?q=1]!'],
  ['http://a.example HTTPS://b.example https://me@c.example', null],
  ['<a href="https://a.example">', '<a href="[https://a.example/]">'],
])('links %s', (text, linked) => {
  const { container } = render(<LinkifiedText text={text} />)
  // Brackets mark an anchor and hold its resolved `href`, which is why a bare host gains a slash.
  const shown = [...container.childNodes].map((part) =>
    part instanceof HTMLAnchorElement ? `[${part.href}]` : part.textContent,
  )
  expect(container.textContent).toBe(text)
  expect(shown.join('')).toBe(linked ?? text)
})

it('reads a link that is all marks without a pause', () => {
  // The last letter keeps the marks from being trailing ones.
  const link = `https://a.example/${'!'.repeat(200_000)}a`
  const { container } = render(<LinkifiedText text={link} />)
  expect(container.querySelector('a')?.textContent).toHaveLength(link.length)
})
