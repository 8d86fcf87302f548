/*
 * Pins how knowledge paths are normalised, refused and encoded, and how identifiers are kept to a
 * single segment of an address.
 */
import { expect, it } from 'vitest'
import {
  encodedRelativePath,
  encodeIdentifier,
  encodePath,
  encodeSegment,
  knowledgeAssetByIdPath,
  normalizeRelativePath,
} from './paths'

// Segments are trimmed and empty ones dropped. Three dots are an ordinary name, and a backslash
// separates nothing, so 'a\..\b' is one segment.
it.each([
  ['a / b //  c', 'a/b/c'],
  ['workspace/.hidden/.../x', 'workspace/.hidden/.../x'],
  ['a\\..\\b', 'a\\..\\b'],
  ['  ', ''],
])('normalises the knowledge path %j', (path, normalised) => {
  expect(normalizeRelativePath(path)).toBe(normalised)
})

// Blanks hide nothing: the slash after a leading blank still makes a path absolute, and ' .. '
// still counts as a dot segment.
it.each([
  [' /workspace', 'Absolute paths are not allowed'],
  ['a/../b', 'Dot path segments are not allowed'],
  ['./a', 'Dot path segments are not allowed'],
  ['a/ .. ', 'Dot path segments are not allowed'],
])('refuses the knowledge path %j', (path, message) => {
  expect(() => encodedRelativePath(path)).toThrow(
    expect.objectContaining({ code: 'invalid_path', message, status: 0 }),
  )
})

it('encodes everything that could mean something in an address', () => {
  // `encodeURIComponent` alone would leave the apostrophe, parentheses, asterisk and exclamation
  // mark as they are.
  expect(encodeSegment("it's (a) *new* 50% é/!")).toBe(
    'it%27s%20%28a%29%20%2Anew%2A%2050%25%20%C3%A9%2F%21',
  )
  // Leading slashes go, while the trailing one stays.
  expect(encodePath('//a b/c/')).toBe('a%20b/c/')
})

it('keeps an identifier within its segment', () => {
  expect([encodeIdentifier('a/../b?x'), encodeIdentifier(3)]).toEqual(['a%2F..%2Fb%3Fx', '3'])
  // URL parsers resolve '.' and '..' even without a slash beside them in the identifier, so
  // encoding could not keep them in place and they are refused.
  for (const id of [undefined, null, '', '.', '..', {}]) {
    expect(() => knowledgeAssetByIdPath(id, '')).toThrow(
      expect.objectContaining({ code: 'invalid_path' }),
    )
  }
})
