/*
 * Checks the parsing of a transcript and the naming of its speakers on one short meeting. Stored
 * values go as JSON into a map that is emptied before each test, so no names carry over from one
 * test to the next. Most checks reopen the speakers from that map and compare the name heard in
 * each row.
 */
import { beforeEach, expect, it } from 'vitest'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { parseTranscript, type TranscriptRow } from './parseTranscript'
import {
  addSpeaker,
  nameOwners,
  readSpeakers,
  renameSpeaker,
  speakerOf,
  type Speakers,
  writeSpeakers,
} from './speakers'

/**
 * Holds the edge cases: a line before the first row is dropped, as is a row without words; only
 * the first colon after the speaker divides; and a time without a speaker is joined to the row
 * before it.
 */
const MEETING = `Notes before the first word
[00:00:06] me: Good morning: can you hear me?
and see me?

[00:00:09] them:
[00:00:09] Them : Very well.\r\n[00:00:15] Ines: So do I.
[00:00:20]: nobody`

// The empty row of "them" takes no number, so the next row ends in "-1".
it('reads who said what, and what belongs to it', () => {
  expect(parseTranscript(MEETING)).toEqual([
    {
      id: '[00:00:06]-0',
      timestamp: '[00:00:06]',
      speaker: 'me',
      text: 'Good morning: can you hear me?\nand see me?',
    },
    { id: '[00:00:09]-1', timestamp: '[00:00:09]', speaker: 'Them', text: 'Very well.' },
    {
      id: '[00:00:15]-2',
      timestamp: '[00:00:15]',
      speaker: 'Ines',
      text: 'So do I.\n[00:00:20]: nobody',
    },
  ])
})

const kept = new Map<string, string>()
beforeEach(() => kept.clear())
const values = {
  ...createStoredValues(() => {
    throw new Error('No storage')
  }),
  // A key that was never written reads as null, which leads to the usual two speakers. Going
  // through JSON gives back fresh objects, not the ones written.
  readJson: (key: string): unknown => JSON.parse(kept.get(key) ?? 'null'),
  writeJson: (key: string, value: unknown) => void kept.set(key, JSON.stringify(value)),
}
const ID = '20260105-090000-abcdef'
const rows = parseTranscript(MEETING)
const row = (place: number): TranscriptRow =>
  rows[place] ?? { id: '', timestamp: '', speaker: '', text: '' }
const heard = (speakers: Speakers) => rows.map((each) => speakerOf(each, speakers).name)
const reopen = () => readSpeakers(ID, rows, values)

it('keeps the names that somebody gave, and puts them over the action points', () => {
  const points = '@Me\n- [ ] Call\r\n  @them \n- [ ] Write to @them\n@Paul'
  // Nothing is stored yet, so the text comes back unchanged.
  expect(nameOwners(ID, points, values)).toBe(points)
  expect(heard(reopen())).toEqual(['Me', 'Them', 'Ines'])
  writeSpeakers(ID, renameSpeaker(reopen(), rows, 'them', 'Dana'), values)
  expect(heard(reopen())).toEqual(['Me', 'Dana', 'Ines'])
  expect(nameOwners(ID, points, values)).toBe(
    '@Me\n- [ ] Call\r\n  @Dana\n- [ ] Write to @them\n@Paul',
  )
})

it('makes one speaker of two with the same name', () => {
  // "ME" matches "Me" whatever the case, so "them" leaves the list and the second row is assigned
  // to "me".
  const merged = renameSpeaker(reopen(), rows, 'them', 'ME')
  expect(merged.speakers.map(({ name }) => name)).toEqual(['Me', 'Ines'])
  expect(heard(merged)).toEqual(['Me', 'Me', 'Ines'])
  // "ines" is found as the known Ines and adds nobody; "Paul" is new and joins the list.
  const added = addSpeaker(addSpeaker(merged, row(0), 'ines'), row(1), 'Paul')
  expect(added.speakers.map(({ name }) => name)).toEqual(['Me', 'Ines', 'Paul'])
  expect(heard(added)).toEqual(['Ines', 'Paul', 'Ines'])
})

it('leaves out what is damaged in the stored names', () => {
  // The blank name, the bare string and the assignment to 4 are dropped. The first row is "me" in
  // the transcript but keeps its valid assignment to "them", hence Dana twice.
  const speakers = [{ id: 'them', name: 'Dana' }, { id: 'me', name: ' ' }, 'Paul']
  writeSpeakers(ID, { speakers, assignments: { [row(0).id]: 'them', x: 4 } } as never, values)
  expect(heard(reopen())).toEqual(['Dana', 'Dana', 'Ines'])
  // Speakers that are not a list make the whole stored value count as absent.
  writeSpeakers(ID, { speakers: 'Dana' } as never, values)
  expect(heard(reopen())).toEqual(['Me', 'Them', 'Ines'])
})
