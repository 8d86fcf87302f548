import { expect, it } from 'vitest'
import { identity, identityColor, type PillRun, statusLabel } from './runIdentity'

const run = (
  id: string,
  alias: string,
  launch_order: number,
  fields?: Partial<PillRun>,
): PillRun => ({
  id,
  alias,
  launch_order,
  parent_turn_id: 'turn',
  agent_name: 'Researcher',
  agent_selector: 'researcher',
  status: 'running',
  working_list_cleared_at: null,
  identity_color_key: 'teal',
  identity_palette_version: 1,
  ...fields,
})
const namesOf = (runs: PillRun[]) => runs.map((each) => identity(each, runs))

it('numbers sub-agents that people would read as the same name', () => {
  expect(namesOf([run('a', 'Scout', 1), run('b', 'ｓcout', 3), run('c', 'Scribe', 2)])).toEqual([
    'Scout · Run 1 · Researcher',
    'ｓcout · Run 3 · Researcher',
    'Scribe · Researcher',
  ])
  expect(namesOf([run('b', 'Scout', 1), run('a', 'Scout', 1)])).toEqual([
    'Scout · Run 2 · Researcher',
    'Scout · Run 1 · Researcher',
  ])
  expect(namesOf([run('a', 'Researcher', 1)])).toEqual(['Researcher'])
})

it('words every state, and shows no colour of a palette that it does not know', () => {
  expect(statusLabel(run('a', '', 1, { status: 'timed_out' }))).toBe('Timed Out')
  expect(statusLabel(run('a', '', 1, { status: 'waiting_for_approval' }))).toBe('Needs approval')
  expect(identityColor(run('a', '', 1))).toBe('teal')
  expect(identityColor(run('a', '', 1, { identity_palette_version: 2 }))).toBe('unresolved')
  expect(identityColor(run('a', '', 1, { identity_color_key: 'mud' }))).toBe('unresolved')
})
