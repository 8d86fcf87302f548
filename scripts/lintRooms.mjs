// Fails on an import that a room may not have. `npm run lint` runs it.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'

const PAGES = 'src/renderer/src'

/** From the ground up: a feature imports only features that stand before it. */
const FEATURES = [
  'access',
  'branding',
  'signIn',
  'markdown',
  'comparison',
  'transcript',
  'builder',
  'workflowGraph',
  'documents',
  'email',
  'approvals',
  'agentRuns',
  'chat',
  'reader',
  'files',
  'workflowRuns',
  'inbox',
  'recordings',
  'calendar',
  'schedules',
  'workflows',
  'blueprints',
  'agents',
  'connections',
  'settings',
  'administration',
].map((name) => `${PAGES}/features/${name}`)

const WITHOUT_PAGES = { never: /^react/, because: 'React belongs to the pages.' }
const IN_A_PAGE = { never: /^node:/, because: 'A page reaches the system only through the bridge.' }
const UNDER_FEATURES = ['src/shared', 'packages/app-html', `${PAGES}/kit`, `${PAGES}/services`]

/** Every room, from the ground up, with the rooms that it may import and the packages that it may not. */
const ROOMS = [
  { room: 'src/shared', never: /./, because: 'It is pure: it knows no process, page or package.' },
  { room: 'packages/app-html', ...WITHOUT_PAGES },
  { room: 'packages/speech-engine', imports: ['src/shared'], ...WITHOUT_PAGES },
  { room: 'packages/desktop-host', ...WITHOUT_PAGES },
  { room: 'packages/sample-deployment', ...WITHOUT_PAGES },
  {
    room: 'src/preload',
    imports: ['src/shared', 'packages/desktop-host'],
    never: /^(react|node:)/,
    because: 'The bridge forwards; it holds no rules.',
  },
  {
    room: 'src/main',
    imports: ['src/shared', 'packages/app-html', 'packages/speech-engine', 'packages/desktop-host'],
    ...WITHOUT_PAGES,
  },
  { room: `${PAGES}/kit`, imports: ['src/shared'], ...IN_A_PAGE },
  { room: `${PAGES}/services`, imports: UNDER_FEATURES, ...IN_A_PAGE },
  ...FEATURES.map((room, place) => ({
    room,
    imports: [...UNDER_FEATURES, ...FEATURES.slice(0, place)],
    ...IN_A_PAGE,
  })),
  { room: `${PAGES}/app`, imports: [...UNDER_FEATURES, ...FEATURES], ...IN_A_PAGE },
]

const ALIASES = {
  '@shared/': 'src/shared/',
  '@main/': 'src/main/',
  '@renderer/': `${PAGES}/`,
  '@loomwell/': 'packages/',
}

const roomOf = (path) => ROOMS.find(({ room }) => path === room || path.startsWith(`${room}/`))

/** The path in this repository that an import names; null for a package from elsewhere. */
function pathOf(name, file) {
  if (name.startsWith('.')) return join(dirname(file), name)
  const alias = Object.keys(ALIASES).find((each) => name.startsWith(each))
  return alias ? ALIASES[alias] + name.slice(alias.length) : null
}

/** What is wrong with an import, and what to do instead. */
function complaintAbout(name, file, from) {
  const path = pathOf(name, file)
  if (path === null) return from.never.test(name) ? from.because : null
  const to = roomOf(path)
  if (to === from) return null
  if (!to) return path.endsWith('.json') ? null : 'It leads out of the rooms.'
  if (!from.imports?.includes(to.room)) {
    return FEATURES.includes(from.room) && ROOMS.indexOf(to) > ROOMS.indexOf(from)
      ? `${to.room} stands above ${from.room}. Say what you need as an interface, and let app hand it in.`
      : `${from.room} knows nothing of ${to.room}.`
  }
  const inside = path.slice(to.room.length + 1)
  if (to.room.startsWith('packages/') && name.startsWith('.')) return 'Import it by its name.'
  if (!FEATURES.includes(to.room) || /^(index)?$/.test(inside)) return null
  if (from.room === `${PAGES}/app` && /(^|\/)feature$/.test(inside)) return null
  return `Import it from '${to.room.replace(PAGES, '@renderer')}', and export it in the index.ts there.`
}

const isTest = (file) => /^src\/.*(\.test\.tsx?$|\/testing\/)/.test(file)
const filesIn = (folder) =>
  existsSync(folder)
    ? readdirSync(folder, { recursive: true }).map((file) =>
        join(folder, file.replaceAll('\\', '/')),
      )
    : []
const files = ['src', ...readdirSync('packages').map((name) => `packages/${name}/src`)]
  .flatMap(filesIn)
  .filter((file) => /\.tsx?$/.test(file) && !file.endsWith('.d.ts') && !isTest(file))
const complaints = files.flatMap((file) => {
  const from = roomOf(file)
  if (!from)
    return `${file}\n  stands in no room. Give its folder a place in scripts/lintRooms.mjs.`
  const imports = readFileSync(file, 'utf8').matchAll(/\b(?:from|import)\s*\(?\s*'([^']+)'/g)
  return Array.from(imports, ([, name]) => ({ name, why: complaintAbout(name, file, from) }))
    .filter(({ why }) => why)
    .map(({ name, why }) => `${file} imports '${name}'\n  ${why}`)
})

// On macOS and Windows names that differ only in case are one file, and an import may find the other.
const spellings = new Map()
for (const file of files) {
  const name = file.replace(/\.\w+$/, '')
  const other = spellings.get(name.toLowerCase())
  if (other && other !== name) complaints.push(`${name}\n  differs from ${other} only in case.`)
  spellings.set(name.toLowerCase(), name)
}

if (complaints.length > 0) {
  console.error(complaints.join('\n'))
  process.exitCode = 1
}
