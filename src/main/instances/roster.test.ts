/*
 * Checks the roster against a real file in a fresh temporary folder: what survives reopening,
 * which entry is active, and what becomes of refused writes and damaged files. Several tests open
 * the same path a second time, since a second roster knows only what reached the disk.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { openRoster, ROSTER_FILE, toPublicInstance } from './roster'

const clock = createTestClock()
let folder = ''
let path = ''
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'roster-'))
  path = join(folder, ROSTER_FILE)
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const instance = (id: string) => ({
  id,
  baseUrl: `https://${id}.example/v1`,
  displayName: id,
  encryptedCredentials: 'c0ffee',
})

it('reads back what it saved', () => {
  const roster = openRoster(path, clock)
  for (const id of ['a', 'b', 'c']) roster.add(instance(id))
  roster.activate('a')
  roster.update('b', { unread: 3, logoUrl: null, encryptedCredentials: undefined })
  const again = openRoster(path, clock)
  // `toEqual` treats a key set to undefined like a missing one. That matters for the cleared
  // credentials of 'b', as JSON leaves such keys out.
  expect([again.activeId, again.instances]).toEqual([roster.activeId, roster.instances])
  // The strict comparison also fails on a surplus key, so the credentials may not show up in the
  // public form, not even as undefined.
  expect(toPublicInstance(again.instances[1] ?? instance('none'), false)).toStrictEqual({
    id: 'b',
    baseUrl: 'https://b.example/v1',
    displayName: 'b',
    logoUrl: null,
    unread: 3,
    signedIn: false,
  })
})

it('follows a removed active entry with the last one that remains', () => {
  const roster = openRoster(path, clock)
  for (const id of ['a', 'b', 'c']) roster.add(instance(id))
  roster.activate('a')
  // Removing 'b' leaves the active 'a' alone, removing 'a' hands over to 'c', and removing 'c'
  // leaves nothing to activate.
  const actives = ['b', 'a', 'c'].map((id) => {
    roster.remove(id)
    return roster.activeId
  })
  expect(actives).toEqual(['a', 'c', null])
})

it('opens with a deployment that is there when the active one is not', () => {
  const instances = [instance('a'), instance('b')]
  writeFileSync(path, JSON.stringify({ instances, activeId: 'gone' }))
  expect(openRoster(path, clock).activeId).toBe('b')
})

it('keeps a change that the disk did not take, and saves it later', async () => {
  const roster = openRoster(path, clock)
  // A folder in the file's place makes the write fail until it is removed below.
  mkdirSync(path)
  expect(() => roster.add(instance('a'))).toThrow()
  expect(roster.activeId).toBe('a')
  rmSync(path, { recursive: true })
  await clock.advance(5000)
  expect(openRoster(path, clock).activeId).toBe('a')
  // No timer is left once the late save has succeeded.
  expect(clock.pending()).toEqual([])
})

describe('a damaged file', () => {
  const whole = JSON.stringify({ instances: [instance('a')], activeId: 'a' })
  // The number tells how many entries stay usable: a broken entry is dropped without taking its
  // sound neighbour along.
  it.each([
    ['cut short by a crash', whole.slice(0, -20), 0],
    ['null', 'null', 0],
    ['no list of instances', '{"activeId":"a"}', 0],
    ['one broken entry', JSON.stringify({ instances: [instance('a'), { id: 'b' }] }), 1],
    [
      'an address that is none',
      JSON.stringify({ instances: [{ ...instance('a'), baseUrl: 'x' }] }),
      0,
    ],
  ])('is kept aside before the first save: %s', (_, content, usable) => {
    writeFileSync(path, content)
    const roster = openRoster(path, clock)
    expect(roster.instances).toHaveLength(usable)
    roster.add(instance('new'))
    // The second save must not put the file aside again, as by then it is a whole one. Exactly one
    // copy, with the damaged content unchanged, may exist.
    roster.add(instance('newer'))
    const aside = readdirSync(folder).filter((name) => name !== ROSTER_FILE)
    expect(aside.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([content])
    expect(openRoster(path, clock).instances).toHaveLength(usable + 2)
  })
})
