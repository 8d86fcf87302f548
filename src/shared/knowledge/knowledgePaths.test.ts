import { expect, test } from 'vitest'
import { fallbackKindFromPath, looksLikeRenderableDocument } from './entityKind'
import { formatLoomwellPathForDisplay, loomwellPathRootOf } from './pathRoots'
import { parseLoomwellReferenceTarget } from './references'
import { isSafeReaderPath, normalizeReferencePath } from './safePaths'
import { isPrivateRootWikiLinkTarget, parseWikiLinkContent } from './wikiLinks'

const BASE = 'workspace/p/notes/a.md'

test.each([
  ['docs/a b.md', true],
  ['docs/a%2520b', true],
  ['docs/a%252520b', false],
  ['docs/20% more.md', true],
  ['docs/%2E%2E%2F100%', false],
  ['Users/x', false],
  ['%75sers/x', false],
  ['docs/a/', false],
  ['docs//a', false],
  ['/docs/a', false],
  ['docs/%2E%2E/x', false],
  ['docs/%252E%252E/x', false],
  ['docs\\a', false],
  ['docs/%00', false],
  ['', false],
])('the path "%s" may be opened: %s', (path, isSafe) => expect(isSafeReaderPath(path)).toBe(isSafe))

test.each([
  ['a/./b/../c/', 'a/c'],
  ['a/%zz', 'a/%zz'],
  ['a/%2E%2E/b', 'b'],
  ['../x', null],
  ['a//b', null],
  ['/a', null],
  ['///', null],
])('the reference "%s" names %s', (path, normal) =>
  expect(normalizeReferencePath(path)).toBe(normal),
)

test.each([
  ['b.md', ['workspace/p/notes/b.md', 'notes/b.md', 'b.md']],
  ['../b.md#Intro', ['workspace/p/b.md', 'b.md']],
  ['#Intro', [BASE, 'notes/a.md']],
  ['/team/b.md', ['team/b.md']],
  ['b%20c.md\\', ['workspace/p/notes/b c.md', 'notes/b c.md', 'b c.md']],
  ['/users/x.md', undefined],
  ['..%2F..%2F..%2F..%2F..%2Fx', undefined],
  ['https://example.org/', undefined],
  ['0f8fad5b-d9cb-469f-a165-70867728950e', undefined],
  ['', undefined],
])('the link "%s" is looked up at %j', (target, lookupPaths) =>
  expect(parseLoomwellReferenceTarget(target, BASE)?.lookupPaths).toEqual(lookupPaths),
)

test('a link keeps the heading that it names', () =>
  expect(parseLoomwellReferenceTarget(' ../b.md#An%20intro ', BASE)).toMatchObject({
    path: 'workspace/p/b.md',
    target: '../b.md#An intro',
  }))

test.each([
  ['a/b.md', { target: 'a/b.md', label: 'a/b.md' }],
  ['a/b.md| The | plan ', { target: 'a/b.md', label: 'The | plan' }],
  ['a/b.md\\|Plan', { target: 'a/b.md', label: 'Plan' }],
  ['~/b.md| ', { target: '~/b.md', label: 'Personal/b.md' }],
  ['|Plan', null],
])('reads the wiki link "%s"', (content, link) =>
  expect(parseWikiLinkContent(content)).toEqual(link),
)

test('the private root is known by both its names, and shown by one', () => {
  const targets = ['~', '/~/a', 'personal /a', 'Personal', '~a/b', 'team/~', '']
  expect(targets.filter(isPrivateRootWikiLinkTarget)).toEqual(targets.slice(0, 4))
  expect(['~', '~/a/~', '~a/b', 'team/~'].map(formatLoomwellPathForDisplay)).toEqual([
    'Personal',
    'Personal/a/~',
    '~a/b',
    'team/~',
  ])
  expect([' //team/x', '/', ' '].map(loomwellPathRootOf)).toEqual(['team', undefined, undefined])
})

test('names of files tell the kind where nothing else does', () => {
  const paths = ['notes/plan', 'a/.md', 'a/b.MD', 'a/scan.PDF', 'a/b.webp', 'a/sheet.xlsx']
  expect(paths.map(fallbackKindFromPath)).toEqual([null, null, 'document', 'pdf', 'image', 'other'])
  expect(paths.filter(looksLikeRenderableDocument)).toEqual(paths.slice(0, 3))
})
