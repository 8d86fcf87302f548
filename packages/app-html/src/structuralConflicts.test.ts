import { expect, it } from 'vitest'
import {
  assembleStructuralResolution,
  parseStructuralConflicts,
  type StructuralResolutionPicks,
} from './index.ts'

const pair = (attr: string, mine: string, theirs: string) =>
  `data-conflict-${attr}-mine="${mine}" data-conflict-${attr}-theirs="${theirs}"`

const THEIRS: StructuralResolutionPicks = {
  c: { value: 'theirs', id: 'theirs', unknown: 'theirs' },
}

it.each([
  [
    'a field',
    `<input data-id="price" value="10" data-conflict="c" ${pair('value', '10', '12')}>`,
    '<input data-id="price" value="10">',
    '<input data-id="price" value="12">',
  ],
  [
    'several fields, with characters that mean something elsewhere',
    `<a  data-conflict="c" ${pair('value', '$&', '&lt;<')}\n${pair('x-mine', 'm', 't')} value="" x-mine="">`,
    '<a value="$&" x-mine="m">',
    '<a value="&lt;<" x-mine="m">',
  ],
  [
    'a field that the element lacks',
    `<input data-value="1" data-conflict="c" ${pair('value', '10', '12')} />`,
    '<input data-value="1" value="10" />',
    '<input data-value="1" value="12" />',
  ],
  [
    'an id beside the name that lasts',
    `<b data-id="x" id="" data-conflict="c" ${pair('id', 'm', 't')}>`,
    '<b data-id="x" id="m">',
    '<b data-id="x" id="t">',
  ],
  [
    'words within other values',
    `<input placeholder="value=" title='value="1"' value="" data-conflict="c" ${pair('value', 'm', 't')}>`,
    `<input placeholder="value=" title='value="1"' value="m">`,
    `<input placeholder="value=" title='value="1"' value="t">`,
  ],
])('writes what was chosen for %s', (_, tag, mine, theirs) => {
  const around = (written: string) => `<p xdata-conflict="c">data-conflict="c"\r\n${written}</p>\n`
  expect(parseStructuralConflicts(around(tag))).toHaveLength(1)
  expect(assembleStructuralResolution(around(tag), {})).toBe(around(mine))
  expect(assembleStructuralResolution(around(tag), THEIRS)).toBe(around(theirs))
})

it('lists what can be chosen, and clears away the rest', () => {
  const page = [
    `<i data-conflict="" ${pair('value', 'm', 't')}>`,
    '<i data-conflict="half" value="1" data-conflict-value-mine="m">',
    `<i data-conflict="a" ${pair('value', '1', '2')} ${pair('alt', '', 'x')}>`,
    `<i data-conflict="b" data-id="name" ${pair('value', '3', '4')}>`,
  ].join('')
  expect(parseStructuralConflicts(page)).toEqual([
    {
      conflictId: 'a',
      candidates: [
        { attr: 'value', mine: '1', theirs: '2' },
        { attr: 'alt', mine: '', theirs: 'x' },
      ],
    },
    { conflictId: 'b', elementId: 'name', candidates: [{ attr: 'value', mine: '3', theirs: '4' }] },
  ])
  expect(assembleStructuralResolution(page, {})).toBe(
    '<i value="m"><i value="1"><i value="1" alt=""><i data-id="name" value="3">',
  )
})
