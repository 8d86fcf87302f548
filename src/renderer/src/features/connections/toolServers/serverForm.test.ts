/*
 * Checks how an edited tool server form becomes the payload to send, and which problems stop it.
 * The cases start from a stored server with two headers or from none, turn short key and value
 * pairs into rows and pass them through changeOf. The last test compares the header names asked
 * for with those a server reports.
 */
import { expect, it } from 'vitest'
import { changeOf, emptyRow, formOf, headerDifference, type SecretRow } from './serverForm'

const server = {
  id: 's1',
  label: 'Stock',
  transport: 'sse',
  url: 'https://stock.example/mcp',
  header_keys: ['X-Key', 'X-Team'],
  enabled: false,
}
const rows = (...entries: [key: string, value: string][]): SecretRow[] =>
  entries.map(([key, value]) => ({ ...emptyRow(), key, value }))

/**
 * The label has spaces around it, so these calls also check that changeOf trims it.
 */
const changeWith = (headers: SecretRow[], of: typeof server | null = server) =>
  changeOf({ ...formOf(of), label: ' Stock ', url: 'https://stock.example/mcp', headers }, of)

// With only X-Team = a entered, X-Key counts as removed and one value is given, so the stored
// headers have to be cleared first.
it.each([
  [
    'left alone',
    [
      ['X-Key', ''],
      ['X-Team', ''],
    ],
    undefined,
    false,
  ],
  [
    'one new value',
    [
      ['x-key', 'new'],
      ['X-Team', ''],
    ],
    { 'x-key': 'new' },
    false,
  ],
  ['all removed', [], null, false],
  ['one removed, the other entered again', [['X-Team', 'a']], { 'X-Team': 'a' }, true],
  [
    'one renamed',
    [
      ['X-Token', 'b'],
      ['X-Team', 'a'],
    ],
    { 'X-Token': 'b', 'X-Team': 'a' },
    true,
  ],
] as const)(
  'changes only the headers that somebody has touched: %s',
  (_, entries, headers, clears) => {
    const { payload, clearsHeaders } = changeWith(
      rows(...entries.map(([a, b]): [string, string] => [a, b])),
    )
    // Undefined stands for a payload without a headers key, null for one that removes them all.
    expect(payload.headers).toEqual(headers)
    expect(clearsHeaders).toBe(clears)
    // The single empty row from formOf is filtered out, which makes header_env null.
    expect(payload).toMatchObject({ label: 'Stock', header_env: null, enabled: false })
  },
)

it.each([
  [[['X-Team', '']], server, 'Enter the value of X-Team again'],
  [
    [
      ['X-Token', ''],
      ['X-Team', 'a'],
    ],
    server,
    'Enter a value for X-Token.',
  ],
  [[['X-Token', '']], null, 'Enter a value for X-Token.'],
  [[[' ', 'a']], null, 'Headers keys cannot be blank.'],
  [
    [
      ['X-A', 'a'],
      ['x-a ', 'b'],
    ],
    null,
    'Headers contains a duplicate key: x-a.',
  ],
] as const)('asks for what it cannot know', (entries, of, problem) => {
  const headers = rows(...entries.map(([a, b]): [string, string] => [a, b]))
  // A string given to toThrow only has to be part of the message.
  expect(() => changeWith(headers, of)).toThrow(problem)
})

it('leaves a server the transport that only newer deployments know', () => {
  const newer = { ...server, transport: 'websocket' }
  expect(changeOf({ ...formOf(newer), label: 'Stock list' }, newer).payload.transport).toBe(
    'websocket',
  )
})

it('says which headers are not stored as they were entered', () => {
  expect(headerDifference(['x-key', 'X-Team'], server)).toBeNull()
  // X-Team is left over here too, but lost names are reported first.
  expect(headerDifference(['X-Key', 'X-Other'], server)).toContain('X-Other')
  expect(headerDifference(['X-Key'], server)).toContain('X-Team is still stored')
})
