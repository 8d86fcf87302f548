/*
 * These tests pin how stored citations become sources for display and how web addresses are told
 * apart from other text. Citations go through `normalizeCitationSources`, which leans on the
 * address helpers, and those are then tested directly with redirects and plain texts. `toEqual`
 * passes over fields that are undefined, so the expected objects list just the fields that have a
 * value.
 */
import { expect, test } from 'vitest'
import { normalizeCitationSources } from './citationSources'
import { decodeSearchResultUrl, findExternalUrl, isExternalHttpUrl } from './externalUrl'

const only = (citation: object) => normalizeCitationSources([citation])?.[0]

test('a citation without anything still has a name and a key from its place', () => {
  // The null in the middle still takes a place, so the third citation is number 3. Its path
  // becomes `citation-3`, and the id adds the number once more.
  expect(normalizeCitationSources([{}, null, { snippet: ' s ' }])?.[2]).toEqual({
    id: 'citation-3-3',
    kind: 'unknown',
    path: 'citation-3',
    title: 'Citation 3',
    content: 's',
    citationIndex: 3,
  })
  expect(normalizeCitationSources([])).toBeUndefined()
  expect(normalizeCitationSources(null)).toBeUndefined()
})

test('a document citation prefers what its document and locator say', () => {
  expect(
    only({
      type: 'loomwell_document',
      index: ' 7 ',
      reference_id: 'ref',
      document: { id: 'd1', path: 'team/plan.md', absolute_path: '/team/plan.md' },
      locator: { quote: 'q', line_start: '3', line_end: 5 },
      path: 'old.md',
      quote: 'old',
      title: ' ',
    }),
  ).toEqual({
    id: 'ref',
    kind: 'loomwell_document',
    path: 'team/plan.md',
    absolutePath: '/team/plan.md',
    title: 'team/plan.md',
    content: 'q',
    citationIndex: 7,
    referenceId: 'ref',
    documentId: 'd1',
    lineNumber: 3,
    lineEnd: 5,
    quote: 'q',
  })
})

// In the first case the address lies two levels down under a key with no special meaning, yet it
// overrides the stored type.
test('an address anywhere makes it a web result', () => {
  expect(
    only({ type: 'loomwell_document', path: 'a', more: [{ at: 'https://example.org/a' }] }),
  ).toMatchObject({
    kind: 'web_search_result',
    path: 'a',
    url: 'https://example.org/a',
  })
  expect(
    only({
      url: 'javascript:alert(1)',
      href: '/l/?uddg=https%3A%2F%2Fexample.org%2F',
      favicon: '/icon.png',
    }),
  ).toMatchObject({
    id: 'https://example.org/',
    title: 'https://example.org/',
    url: 'https://example.org/',
    favicon: undefined,
  })
})

// The first row has `rut=x`, which is no web address, so the search moves on to `url`.
test.each([
  ['//search.example/l/?rut=x&url=https%3A%2F%2Fexample.org%2F', 'https://example.org/'],
  ['/l/?uddg=javascript%3Aalert(1)', undefined],
  ['/m/?uddg=https%3A%2F%2Fexample.org%2F', undefined],
  ['', undefined],
])('the redirect "%s" leads to %s', (link, target) =>
  expect(decodeSearchResultUrl(link)).toBe(target),
)

test('only absolute web addresses are opened', () => {
  const texts = [
    'https://a.b/c',
    'HTTP://a.b',
    'https://',
    'ftp://a.b',
    'a.b/c',
    'mailto:a@b.c',
    'data:text/html,x',
  ]
  expect(texts.map(isExternalHttpUrl)).toEqual([true, true, false, false, false, false, false])
  // The walk goes depth first in property order, so the nested `c.d` is found before `e`.
  expect(findExternalUrl({ a: 7, b: [null, 'x'], c: { d: 'http://a.b' }, e: 'http://late' })).toBe(
    'http://a.b',
  )
})
