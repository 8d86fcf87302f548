/*
 * Checks what the palette finds among actions and files, in which order, and which row is best.
 * Actions are built from `ports` by the real `buildCommandActions` and searched with `actionRows`;
 * files go through `createFileFinder`. Many cases contain decoys that hold the typed letters in
 * order but scattered, to show when such a match may count.
 */
import { expect, it } from 'vitest'
import { PAGES } from '../pages'
import { actionRows, bestRow, createFileFinder } from './paletteRows'
import { buildCommandActions, type CommandActionPorts } from './sources/commandActions'

const nothing = () => undefined
/**
 * Nine conversations are one more than the eight action rows that a search returns at most. The
 * first has no title, and the active deployment is "a", so that both special cases can be searched
 * for.
 */
const ports: CommandActionPorts = {
  pages: PAGES,
  onNavigate: nothing,
  openSettings: nothing,
  startNewChat: nothing,
  chatProjects: [{ id: 'brand', name: 'Brand refresh' }],
  selectChatProjectTarget: nothing,
  recentConversations: Array.from({ length: 9 }, (_, number) => ({
    id: `${number}`,
    title: number === 0 ? '' : `Call ${number}`,
  })),
  onOpenChatConversation: nothing,
  pinnedApplications: [{ id: 'board', title: 'Launch board' }],
  onOpenDashboard: nothing,
  instances: [
    { id: 'a', displayName: 'Northlight', baseUrl: 'https://northlight.example/v1' },
    { id: 'b', displayName: 'Harbour', baseUrl: 'https://harbour.example/v1' },
  ],
  activeInstanceId: 'a',
  onSwitchDeployment: nothing,
  onAddDeployment: nothing,
  blueprintsConnected: true,
  onOpenBlueprints: nothing,
}
/**
 * `isAlone` keeps its default of true here, so an empty result means that the second, looser pass
 * found nothing either.
 */
const titles = (query: string, changes?: Partial<CommandActionPorts>) =>
  actionRows(query, buildCommandActions({ ...ports, ...changes })).map(({ title }) => title)

// An empty query is not matched at all: the actions with `showWhenEmpty` come in their given
// order, without a limit.
it('offers places to go before anything is typed', () => {
  const [first, second] = titles('')
  expect([first, second]).toEqual(['Open Blueprint library', 'Chat'])
  expect(titles('')).not.toContain('Brand refresh')
  expect(titles('', { blueprintsConnected: false })[0]).toBe('Chat')
  expect(titles('', { onAddDeployment: undefined })).not.toContain('Add deployment')
})

it.each([
  ['harbour', ['Switch to Harbour']],
  ['northlight', []],
  ['untitled', ['Untitled conversation']],
  // However old a conversation is.
  ['call 8', ['Call 8']],
  ['inbox', ['Inbox']],
  ['calendar', ['Calendar']],
  ['dark', ['Settings · General']],
  // A word that only stands behind an action counts less than one that can be read.
  ['meetings', ['Settings · Meetings', 'Recordings']],
  ['setgen', ['Settings · General']],
  ['inbx', ['Inbox']],
])('finds actions for "%s"', (query, expected) => {
  // The whole list is compared, order included. For "meetings", a match in the label gains 30 and
  // one in the keywords loses 20, which puts "Recordings" second.
  expect(titles(query)).toEqual(expected)
})

it.each([
  ['suplier', true],
  ['call', true],
  ['ines', false],
  ['steel', false],
])('finds the chat about all supplier calls in the second week for "%s": %s', (query, isFound) => {
  // "suplier" breaks into two stretches, one of them starting inside a word, and 7 / 3 allows two
  // such. "ines" also stands in this title in order, but in too many loose pieces, and titles are
  // left out of the looser pass.
  const title = 'Contact about all supplier calls in the second week'
  const found = titles(query, { recentConversations: [{ id: 'chat', title }] })
  expect(found.includes(title)).toBe(isFound)
})

it('lets scattered letters find an action only where nothing else is found', () => {
  // `isAlone` stands for what the other groups report: true when they have found nothing better.
  const find = (query: string, isAlone: boolean) =>
    actionRows(query, buildCommandActions(ports), isAlone).map(({ title }) => title)
  // "steel" is scattered over the label, so the strict pass rejects it and the result depends on
  // `isAlone` alone.
  expect([find('steel', true)[0], find('steel', false)]).toEqual(['Settings · General', []])
  // They stand in "preferences", which nobody sees.
  expect([find('prces', true).length, find('prces', false)]).toEqual([8, []])
})

/**
 * Without a slash, `lastIndexOf` gives -1 and the slice starts at 0, so the name is the whole
 * path.
 */
const file = (path: string) => ({
  path,
  name: path.slice(path.lastIndexOf('/') + 1),
  type: 'document',
  contentType: null,
})

// Matches are found in the path and then shifted to the name. In "company/Launch.md" the name
// starts at 8, so 8–14 becomes 0–6. In "launch/Notes.md" the match ends before the name and is
// dropped, but the file is still found.
it('marks in the name of a file only what stands there', () => {
  const files = [file('launch/Notes.md'), file('company/Launch.md')]
  expect(createFileFinder(files)('launch').rows).toMatchObject([
    { title: 'Launch.md', ranges: [{ start: 0, end: 6 }] },
    { title: 'Notes.md', ranges: [] },
  ])
})

it.each([
  ['steel', ['Steel.md'], false],
  // Where nothing better is found, the letters may be meant as they are.
  ['sfll', ['Safety test for all plugs.md', 'Safety test for reseller lamps.md'], true],
  ['safplu', ['Safety test for all plugs.md'], false],
])('finds files for "%s"', (query, expected, areScattered) => {
  // The file about reseller lamps also holds the letters of "steel" in order. It is left out
  // because "Steel.md" matches as a whole word, and scattered matches are a fallback for when no
  // such file exists.
  const files = ['Safety test for reseller lamps.md', 'Safety test for all plugs.md', 'Steel.md']
  const found = createFileFinder(files.map(file))(query)
  expect([found.rows.map(({ title }) => title), found.areScattered]).toEqual([
    expected,
    areScattered,
  ])
})

// The finder remembers each query and starts a longer one from the files of its longest known
// beginning. "plan b" therefore searches just what "pla" has left.
it('finds the same files whatever was typed before', () => {
  const files = ['Plan A.md', 'Plan B.md', 'Lamp.md', 'Prices.md', 'İzmir.md'].map(file)
  const find = createFileFinder(files)
  for (const query of ['p', 'pla', 'plan b', 'pla', 'PL', 'p', '', 'lam', 'zz', 'i', 'İ']) {
    // The fresh finder knows nothing but the empty query and has to search all files. Equal
    // results show that narrowing loses no file and changes no order.
    expect(find(query)).toEqual(createFileFinder(files)(query))
  }
})

it.each([
  ['paper', 'Paper.md'],
  ['harbour', 'Switch to Harbour'],
  // Equally good: the action comes first.
  ['recordings', 'Recordings'],
])('selects the best match of all for "%s"', (query, best) => {
  // The letters of "paper" stand scattered in this title, as those of "harbour" do in "Hazard
  // about colour.md". Neither may beat a real match.
  const scattered = { id: 'chat', title: 'Partner price in a weak year' }
  const actions = buildCommandActions({ ...ports, recentConversations: [scattered] })
  const files = ['Paper.md', 'Recordings.md', 'Hazard about colour.md'].map(file)
  // The order matters: `bestRow` replaces a row only by a strictly better one, so for "recordings"
  // the action wins over "Recordings.md" by coming first.
  const rows = [...actionRows(query, actions), ...createFileFinder(files)(query).rows]
  expect(bestRow(rows)?.title).toBe(best)
})
