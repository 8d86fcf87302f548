import { expect, it } from 'vitest'
import { isSafeDocumentWindowPath } from './documentPath'

it.each(['workspace/notes/a.md', 'a/b c.md', 'a%20b.md', 'a%2520b.md', '.hidden/...'])(
  'opens %j',
  (path) => {
    expect(isSafeDocumentWindowPath(path)).toBe(true)
  },
)

it.each([
  '',
  '/etc/passwd',
  'https://elsewhere.example/a',
  'MAILTO:someone',
  'a//b',
  'a/./b',
  '../a',
  'a/',
  'a\\b',
  'a\0b',
  'a%2F..%2Fb',
  'a%252F..%252Fb',
  'a%2525252Fb',
  '100%',
])('refuses %j', (path) => {
  expect(isSafeDocumentWindowPath(path)).toBe(false)
})
