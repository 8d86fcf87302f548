/*
 * Pins down in two tables which knowledge path an image address resolves to, seen from a given
 * document, and which links count as leading to an image.
 */
import { expect, test } from 'vitest'
import { linkedImage, resolveLoomwellImagePath } from './imagePaths'

const WORKSPACE = 'workspace/p/notes/a.md'

// Three steps up from `workspace/p/notes` leave the root, so `../../../other/b.png` names nothing.
// Case matters too: `Personal` stands for `~`, which is foreign to a `workspace` document, while
// `personal` stays as written.
test.each([
  ['b.png', WORKSPACE, 'workspace/p/notes/b.png'],
  ['./images/b c.png', WORKSPACE, 'workspace/p/notes/images/b c.png'],
  ['../images/b%20c.png', WORKSPACE, 'workspace/p/images/b c.png'],
  ['../../../other/b.png', WORKSPACE, undefined],
  ['../../../../b.png', WORKSPACE, undefined],
  ['/workspace/b.png', WORKSPACE, 'workspace/b.png'],
  ['workspace/../~/b.png', WORKSPACE, undefined],
  ['~/b.png', WORKSPACE, undefined],
  ['Personal/b.png', WORKSPACE, undefined],
  ['~/b.png', undefined, '~/b.png'],
  ['Personal/b.png', '~/notes/a.md', '~/b.png'],
  ['personal/b.png', WORKSPACE, 'personal/b.png'],
  ['b.png', undefined, undefined],
  ['//example.org/b.png', WORKSPACE, undefined],
  ['data:image/png;base64,', WORKSPACE, undefined],
  ['#top', WORKSPACE, undefined],
  ['', WORKSPACE, undefined],
])('the image "%s" of %s is %s', (address, documentPath, path) =>
  expect(resolveLoomwellImagePath(address, documentPath)).toBe(path),
)

// The name is judged without query and fragment, so `a.jpg?size=2#x` counts as `a.jpg`, yet the
// URL comes back whole.
test.each([
  ['loomwell-image:7', { assetId: '7' }],
  ['workspace/my%20photos/a.PNG', { path: 'workspace/my photos/a.PNG' }],
  ['workspace/a.md', undefined],
  ['https://example.org/a.jpg?size=2#x', { url: 'https://example.org/a.jpg?size=2#x' }],
  ['https://example.org/a', undefined],
  ['//example.org/a.png', undefined],
  ['ftp://example.org/a.png', undefined],
])('the link "%s" leads to the image %j', (href, image) =>
  expect(linkedImage(href, undefined)).toEqual(image),
)
