import { expect, test } from 'vitest'
import { appendReaderHistoryEntry, type ReaderHistoryEntry } from './backTrail'
import { citedDocumentPath } from './citedDocumentPath'

const entry = (path: string): ReaderHistoryEntry => ({ path, title: null, target: null })

test('the way back holds 25 documents, none twice in a row', () => {
  const trail = Array.from({ length: 25 }, (_, at) => entry(`${at}`))
  expect(appendReaderHistoryEntry(trail, entry('24'))).toBe(trail)
  const longer = appendReaderHistoryEntry(trail, entry('0'))
  expect([longer.length, longer[0]?.path, longer.at(-1)?.path]).toEqual([25, '1', '0'])
})

test.each([
  [{ absolutePath: 'team/a.md', path: 'a.md' }, 'team/a.md'],
  [{ absolutePath: 'document-1', path: ' team/a.md ' }, 'team/a.md'],
  [{ absolutePath: '/team/a.md', path: '../a.md' }, null],
  [{ path: 'https://example.org/a.md' }, null],
  [{ path: '0f8fad5b-d9cb-469f-a165-70867728950e' }, null],
  [{ path: 'a.md', kind: 'unknown' as const }, null],
])('the source %j is at %s', (source, path) =>
  expect(
    citedDocumentPath({ id: 'x', documentId: 'document-1', kind: 'loomwell_document', ...source }),
  ).toBe(path),
)
