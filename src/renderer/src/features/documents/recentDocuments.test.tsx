import { beforeEach, expect, it } from 'vitest'
import {
  filterLiveRecents,
  nameRecentDocument,
  readRecentDocuments,
  recordRecentDocument,
} from './recentDocuments'

const KEY = 'loomwell.commandPalette.recentDocuments.northlight::maria'
const SCOPE = 'northlight::maria'
const titles = () => readRecentDocuments(SCOPE).map(({ title }) => title)

beforeEach(() => localStorage.clear())

it('keeps the last ten documents, each of them once, for one person on one deployment', () => {
  for (let number = 1; number <= 11; number += 1) recordRecentDocument(SCOPE, `workspace/${number}`)
  recordRecentDocument(SCOPE, 'workspace/5', ' Fifth ')
  expect(titles()).toEqual(['Fifth', '11', '10', '9', '8', '7', '6', '4', '3', '2'])
  expect(readRecentDocuments('northlight::ines')).toEqual([])
})

it('calls a document without a title by its name', () => {
  recordRecentDocument(SCOPE, 'workspace/notes/plan.md', '  ')
  expect(titles()).toEqual(['plan.md'])
})

it('calls a document by its own title once that is known, and leaves it in its place', () => {
  for (const path of ['notes/plan.md', 'notes/b.md']) recordRecentDocument(SCOPE, path)
  for (const path of ['notes/plan.md', 'notes/other.md']) nameRecentDocument(SCOPE, path, 'Plan')
  expect(titles()).toEqual(['b.md', 'Plan'])
})

it('reads only what is sound, and drops the rest with the next document', () => {
  localStorage.setItem(KEY, '{"broken')
  expect(titles()).toEqual([])
  const sound = { path: 'workspace/plan.md', title: 'Plan', openedAt: 1 }
  const others = [{ path: 'a' }, { ...sound, path: '' }, { ...sound, path: 'company/.trash/1/a' }]
  localStorage.setItem(KEY, JSON.stringify([...others, sound, 7]))
  expect(titles()).toEqual(['Plan'])
  recordRecentDocument(SCOPE, 'workspace/new.md')
  expect(JSON.parse(localStorage.getItem(KEY) ?? '')).toHaveLength(2)
})

it('leaves out what is gone, but not what was made after the paths were read', () => {
  const recent = (path: string, openedAt: number) => ({ path, title: path, openedAt })
  const recents = [recent('new', 30), recent('kept', 10), recent('gone', 10)]
  const pathsOf = (...known: [Set<string>?, number?]) =>
    filterLiveRecents(recents, ...known).map(({ path }) => path)
  expect(pathsOf()).toEqual(['new', 'kept', 'gone'])
  expect(pathsOf(new Set(['kept']), 20)).toEqual(['new', 'kept'])
  expect(pathsOf(new Set(['kept']))).toEqual(['kept'])
})
