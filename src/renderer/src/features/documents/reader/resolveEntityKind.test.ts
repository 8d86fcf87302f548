import { expect, test } from 'vitest'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { resolveAuthoritativeDocumentPath, resolveEntityKind } from './resolveEntityKind'

const FOLDERS: Record<string, { path: string; type: string; content_type?: string }[]> = {
  notes: [
    { path: 'notes/plan.png', type: 'document' },
    { path: 'notes/scan', type: 'file_asset', content_type: 'application/pdf' },
  ],
  team: [{ path: 'team/a', type: 'directory' }],
  empty: [],
  'readme.md': [],
  'lone document': [],
}

const asked: string[] = []
const lookups = {
  async getKnowledgeTree(path = '') {
    asked.push(path)
    const entries = FOLDERS[path]
    if (!entries) throw new Error('offline')
    return entries.map((entry) => ({ name: '', ...entry }))
  },
  async readDocument(path: string) {
    asked.push(`read ${path}`)
    if (path !== 'lone document') throw new Error('404')
  },
}

test.each<[string, ReaderEntityHint | undefined, string, string[]]>([
  ['notes/a', { type: 'file_asset', contentType: 'image/png' }, 'image', []],
  ['notes/scan', { type: 'file_asset' }, 'pdf', ['notes']],
  ['notes/plan.png', undefined, 'document', ['notes']],
  ['notes/missing', undefined, 'document', ['notes']],
  ['away/sheet.xlsx', undefined, 'other', ['away']],
  ['team', undefined, 'folder', ['team']],
  ['readme.md', undefined, 'document', ['readme.md']],
  ['empty', undefined, 'folder', ['empty', 'read empty']],
  ['lone document', undefined, 'document', ['lone document', 'read lone document']],
  ['away', undefined, 'document', ['away']],
])('%s with the hint %j is shown as %s', async (path, hint, kind, requests) => {
  asked.length = 0
  expect(await resolveEntityKind(lookups, path, hint)).toBe(kind)
  expect(asked).toEqual(requests)
})

test('only what its folder calls a document gets a window of its own', async () => {
  const find = (paths: string[], hint?: ReaderEntityHint) =>
    resolveAuthoritativeDocumentPath(lookups, paths, hint)
  expect(await find(['', 'empty/a.md', 'notes/scan', 'notes/plan.png'])).toBe('notes/plan.png')
  expect(await find(['away/a.md', 'notes/plan.png'])).toBeNull()
  expect(await find(['readme.md'])).toBeNull()
  expect(await find(['readme.md'], { type: 'document' })).toBe('readme.md')
  expect(await find(['notes/plan.png'], { type: 'folder' })).toBeNull()
})
