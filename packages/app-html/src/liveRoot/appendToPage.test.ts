import { expect, it } from 'vitest'
import { appendToPage } from './appendToPage.ts'

const here = (page: string) => [page.replace('|', ''), page.replace('|', '<img>')] as const

it.each([
  here('<p>One</p><main data-sync-root><p>Two</p>|</main><footer></footer>'),
  here('<!-- <b data-sync-root></b> --><ul data-sync-root><li>One<li>Two|</ul>'),
  here('<!doctype html><body><p>One</p>|</BODY ></html>'),
  here('<body data-sync-root><script>log("</body>")</script>|</body>'),
  here('<html data-sync-root><body><p>One</p>|</body></html>'),
  here('<div data-sync-root><p>never closed|'),
  here('<p>One</p>|'),
])('adds an image where people edit, or else at the end: %s', (page, expected) => {
  expect(appendToPage(page, '<img>')).toBe(expected)
})
