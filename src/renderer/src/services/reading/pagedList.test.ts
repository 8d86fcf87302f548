/*
 * Runs paged lists over 120 names held in `people`, with a test clock in place of real waiting.
 * `open` makes a list, gives it a loader that filters and cuts `people`, and starts the first
 * read; each request is noted in `requests` as query@offset. Lists opened within one test share
 * `memory`, so a second `open` stands for somebody coming back.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { beforeEach, expect, it } from 'vitest'
import { LoomwellHttpError } from '../loomwell/transport'
import { createPageMemory, type PageMemory } from './pageMemory'
import { createPagedList } from './pagedList'

const PAGE = 50
const clock = createTestClock()
let people: string[]
let requests: string[]
let memory: PageMemory
beforeEach(() => {
  memory = createPageMemory()
  // Even numbers are Bo and odd ones Ann, so a search for Ann finds 60: one full page and a second
  // of 10.
  people = Array.from({ length: 120 }, (_, index) => `${index % 2 ? 'Ann' : 'Bo'} ${index}`)
  requests = []
})

function open(
  answer = async (found: readonly string[], offset: number) => pageOf(found, offset),
  query?: string,
) {
  const host = { session: testSession('https://a.example/v1'), clock, memory }
  const list = createPagedList<string>(host, (name) => name, query, 'people')
  list.configure(({ q, offset }) => {
    requests.push(`${q}@${offset}`)
    return answer(
      people.filter((name) => name.includes(q)),
      offset,
    )
  })
  list.refresh()
  return list
}

const pageOf = (found: readonly string[], offset: number) => ({
  items: found.slice(offset, offset + PAGE),
  has_more: found.length > offset + PAGE,
  next_offset: offset + PAGE,
})

it('adds page after page, each entry once, and reads as many again', async () => {
  const list = open()
  await clock.advance(0)
  // Moves every name one place down: the page at 50 now begins with the last name already shown.
  // It is dropped as a double, which leaves 99 entries instead of 100.
  people.unshift('Cleo')
  list.loadMore()
  await clock.advance(0)
  const { items } = list.store.getState()
  expect([items.length, new Set(items).size]).toEqual([99, 99])
  list.refresh()
  await clock.advance(0)
  // With 99 entries on screen, the first page of 50 is not enough, so the refresh reads a second
  // and ends at 100.
  expect(list.store.getState()).toMatchObject({ items: people.slice(0, 100), nextOffset: 100 })
  expect(requests).toEqual(['@0', '@50', '@0', '@50'])
})

it('is back with as many pages as before, but not once any of them may have changed', async () => {
  const countOfNext = () => open().store.getState().items.length
  const list = open()
  await clock.advance(0)
  list.loadMore()
  await clock.advance(0)
  expect(countOfNext()).toBe(100)
  memory.forget()
  // The third page is read after the change, but those in front of it date from before. The list
  // therefore keeps its old revision, and the memory refuses it.
  list.loadMore()
  await clock.advance(0)
  expect(countOfNext()).toBe(0)
})

it('asks once, and for nothing else, when it opens with a search', async () => {
  const list = open(undefined, 'Ann')
  list.searchSoon('Ann')
  await clock.advance(1000)
  expect(requests).toEqual(['Ann@0'])
})

it('searches when the typing pauses, and drops what comes too late', async () => {
  const answers = new Map<string, () => void>()
  const list = open((found, offset) => {
    // The loader in `open` notes the request just before it calls this, so the last one noted is
    // the one being answered.
    const name = requests.at(-1) ?? ''
    return new Promise((resolve) => answers.set(name, () => resolve(pageOf(found, offset))))
  })
  for (const typed of ['A', 'An', 'Ann']) {
    list.searchSoon(typed)
    await clock.advance(100)
  }
  // Only now have 200 ms passed since the last typing; the pauses after A and An were cut short at
  // 100.
  await clock.advance(100)
  expect(requests).toEqual(['@0', 'Ann@0'])
  answers.get('Ann@0')?.()
  // The first read was given up when the typing began, so its answer must not replace the names
  // found for Ann.
  answers.get('@0')?.()
  await clock.advance(0)
  expect(list.store.getState()).toMatchObject({ shown: { q: 'Ann' }, nextOffset: 50 })
  expect(list.store.getState().items.every((name) => name.startsWith('Ann'))).toBe(true)
})

it('keeps what is shown while a read fails, and repeats it until it is answered', async () => {
  let failures = 0
  const list = open(async (found, offset) => {
    if (failures-- > 0) throw new LoomwellHttpError('Away', undefined, 503)
    return pageOf(found, offset)
  })
  await clock.advance(0)
  // Set only after the first page has arrived, so that the next two reads fail and the third
  // succeeds.
  failures = 2
  list.goTo(50)
  await clock.advance(0)
  expect(list.store.getState()).toMatchObject({ isLoading: true, shown: { offset: 0 } })
  expect(list.store.getState().error?.message).toBe('Away')
  await clock.advance(10_000)
  expect(list.store.getState()).toMatchObject({
    isLoading: false,
    error: null,
    shown: { offset: 50 },
    items: people.slice(50, 100),
  })
})
