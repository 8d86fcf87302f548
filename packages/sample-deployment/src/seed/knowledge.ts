/// <reference types="vite/types/importMeta.d.ts" />
import { DAY, HOUR, isoTime, MINUTE } from '../clock.ts'
import type { Classification, KnowledgeNode, Space, SpaceRole } from '../data/knowledge/nodes.ts'
import { companionFolder, isInside, joinPath, parentOf, rootOf } from '../data/knowledge/nodes.ts'
import { actorOf } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'
import { stableId } from '../ids.ts'
import { pdfOf } from '../outside/pdf.ts'
import type { World } from '../world.ts'
import { fillDates } from '../dates.ts'
import deck from './deck.md?raw'
import type { Team } from './people.ts'

/** The folder `documents` is the tree that people see; "personal" stands for "~". */
const texts = import.meta.glob<string>('./documents/**/*.{md,html,yaml}', {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * `?inline` yields data URLs rather than links, which is the form that `decode` takes apart.
 */
const pictures = import.meta.glob<string>('./documents/**/*.webp', {
  query: '?inline',
  import: 'default',
  eager: true,
})

/**
 * './documents/personal/raw/a.md' becomes '~/raw/a.md'. Only a leading 'personal/' is replaced.
 */
const knowledgePath = (file: string) =>
  file.replace('./documents/', '').replace(/^personal\//, '~/')

function spacesOf({ maria, ines, tomas, jonas }: Team): Space[] {
  // Passing `everyone` is what opens a Space to the whole deployment. Without it the audience is
  // the members, and the role falls back to 'reader'. The code is also the name of the root folder
  // that seedKnowledge makes.
  const space = (
    code: string,
    name: string,
    members: [Person, SpaceRole][],
    everyone?: Space['everyone_role'],
  ): Space => ({
    id: stableId(`space ${code}`),
    name,
    code,
    audience: everyone ? 'deployment' : 'members',
    everyone_role: everyone ?? 'reader',
    members: members.map(([person, role]) => ({ user_id: person.id, role })),
    granted_by_roles: [],
  })
  return [
    space(
      'company',
      'Company',
      [
        [jonas, 'admin'],
        [maria, 'writer'],
      ],
      'reader',
    ),
    space('engineering', 'Engineering', [
      [ines, 'admin'],
      [maria, 'writer'],
      [tomas, 'writer'],
    ]),
    space('brand', 'Brand', [
      [maria, 'admin'],
      [ines, 'reader'],
    ]),
    space('operations', 'Operations', [
      [tomas, 'admin'],
      [jonas, 'writer'],
      [maria, 'reader'],
    ]),
    space('people', 'People', [
      [jonas, 'admin'],
      [ines, 'writer'],
    ]),
  ]
}

/** Who wrote what, how many hours ago, and how open it is. The first matching folder counts. */
const authorship = ({
  maria,
  ines,
  tomas,
  jonas,
}: Team): [string, Person, number, Classification | null][] => [
  ['engineering/Launch/Launch plan.md', ines, 2, 'internal'],
  ['engineering/Launch/Safety test.md', ines, 20, 'internal'],
  ['engineering/Notes', maria, 7 * 24, 'internal'],
  ['engineering', ines, 6 * 24, 'internal'],
  ['brand/Packaging', maria, 27, 'internal'],
  ['brand', maria, 4 * 24, 'internal'],
  ['operations/Prices', tomas, 5, 'confidential'],
  ['operations/Support', tomas, 2 * 24, 'public'],
  ['operations', tomas, 8 * 24, 'internal'],
  ['people', jonas, 3 * 24, 'confidential'],
  ['company', jonas, 30 * 24, 'public'],
  ['workspace', maria, 40, null],
  ['', maria, 11 * 24, null],
]

/** Sets back the times of a node's newest change, as if it had been made then. */
function backdate(node: KnowledgeNode, time: number) {
  const at = isoTime(time)
  // Only the last entry of each list is touched, so this has to run after each commit and before
  // the next. With an empty list only the node's own time changes.
  const [event] = node.history.slice(-1)
  const [version] = node.versions.slice(-1)
  if (event) event.created_at = at
  if (version) version.created_at = at
  node.updated_at = at
}

export function seedKnowledge({ clock, data }: World, team: Team, workspace: boolean) {
  const { knowledge } = data
  const now = clock.now()
  const people = Object.values(team)
  // Goes first, because the root folders below are read from the codes of these Spaces.
  knowledge.spaces.push(...spacesOf(team))

  const folder = (path: string, owner: Person) =>
    knowledge.ensureFolder(path, owner, isoTime(now - 60 * DAY))
  const roots = [
    ...knowledge.spaces.map(({ code }) => code),
    'skills',
    ...(workspace ? ['workspace'] : []),
  ]
  for (const root of roots) folder(root, team.jonas)
  for (const person of people) folder('~/raw', person)

  // The deck lies outside the documents folder and gets its place in the tree here.
  const files = {
    ...texts,
    ...pictures,
    './documents/engineering/Launch/Launch in four countries.md': deck,
  }
  for (const [file, content] of Object.entries(files)) {
    const path = knowledgePath(file)
    if (rootOf(path) === 'workspace' && !workspace) continue
    // The order of the table decides: a file in 'engineering/Notes' meets that row before
    // 'engineering', so Maria wrote it 168 hours ago. The empty place at the end matches whatever
    // is left, such as paths under '~'.
    const [, author = team.maria, hoursAgo = 0, classification = null] =
      authorship(team).find(([place]) => !place || path === place || isInside(path, place)) ?? []
    folder(parentOf(path), author)
    const isPicture = file in pictures
    // Made 20 days before its last change: with 2 hours in the table, a document is created 20
    // days and 2 hours ago and updated 2 hours ago.
    const node = knowledge.create(
      {
        id: stableId(`node ${path}`),
        kind: isPicture ? 'file' : 'document',
        path,
        classification,
        created_at: isoTime(now - hoursAgo * HOUR - 20 * DAY),
        ...(isPicture
          ? { bytes: decode(content), content_type: 'image/webp' }
          : { content: fillDates(content, now) }),
      },
      author,
    )
    node.updated_at = isoTime(now - hoursAgo * HOUR)
  }
  // Needs the loop above to be done, since it looks up pictures by their path beside the document.
  seedImages(data.knowledge, team.ines)
  const board = knowledge.find('brand/Packaging/Samples.html', team.maria)
  if (board) board.live_sync = true
  knowledge.create(
    {
      id: stableId('node certificate'),
      kind: 'file',
      path: 'engineering/Launch/Certificate.pdf',
      bytes: pdfOf('Certificate of the light module', 2),
      content_type: 'application/pdf',
      classification: 'internal',
      created_at: isoTime(now - 9 * DAY),
    },
    team.ines,
  )
  // Comes after seedImages, which cuts the revisions of a document it changes down to one and
  // would drop the history made here.
  seedHistory(data.knowledge, team, now)
}

/**
 * Takes what follows the first comma, so 'data:image/webp;base64,AAAA' is decoded from 'AAAA'.
 */
const decode = (dataUrl: string) =>
  new Uint8Array(Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'))

/** Gives documents that show a picture beside them a copy of their own, as the editor does. */
function seedImages(knowledge: World['data']['knowledge'], author: Person) {
  // `filter` has made its own list before the first copy is created, so new nodes don't disturb
  // the loop.
  for (const node of knowledge.nodes.filter(({ content }) => /[("]loomwell-image:/.test(content))) {
    // Matches just the file name, after a bracket as in Markdown or a quotation mark as in HTML.
    // In '(loomwell-image:lamp.webp)' only 'lamp.webp' gives way, to the id of the copy in the
    // document's companion folder.
    node.content = node.content.replace(/(?<=[("]loomwell-image:)[\w-]+\.\w+/g, (name) => {
      const original = knowledge.open(joinPath(parentOf(node.path), name), author).node
      const { bytes, classification, content_type } = original
      const folder = companionFolder(node.path)
      knowledge.ensureFolder(folder, author)
      const path = joinPath(folder, name)
      const id = stableId(`node ${path}`)
      const image = { id, kind: 'file' as const, path, bytes, content_type, classification }
      return knowledge.create(image, author).id
    })
    // The content was set without a commit, so the text kept for the current revision has to be
    // replaced along with it.
    node.revisions = { [node.revision]: node.content }
  }
}

/** Earlier versions of the launch plan, so that there is something to compare and restore. */
function seedHistory(knowledge: World['data']['knowledge'], { ines, maria }: Team, now: number) {
  const plan = knowledge.find('engineering/Launch/Launch plan.md', ines)
  if (!plan) return
  // Kept before the plan is cut back below; the later versions are all made from this full text.
  const { content } = plan
  // From oldest to newest. The first lacks everything from 'If the plug fails again' on, the
  // second has the old sum, and the last is the full text, so the plan ends as its file has it.
  const steps: [Person, number, string][] = [
    [maria, 6 * DAY, content.replace(/\n## If the plug fails again[^]*$/, '')],
    [ines, 2 * HOUR + 20 * MINUTE, content.replace('2,100 euro', '1,800 euro')],
    [ines, 2 * HOUR, content],
  ]
  // The starting point, without the part from 'Who decides what' on. It is written straight into
  // the current revision, so it makes no commit of its own.
  plan.content = content.replace(/\n## Who decides what[^]*$/, '')
  plan.revisions = { [plan.revision]: plan.content }
  for (const [author, ago, text] of steps) {
    knowledge.commit(plan, text, actorOf(author))
    // The last step leaves the plan updated two hours ago, the same age that the authorship table
    // gives it.
    backdate(plan, now - ago)
  }
}

export function seedPins({ data }: World, { maria }: Team) {
  const path = 'company/Launch board.html'
  // The page has to exist by now, so seedKnowledge must run before this.
  const { node } = data.knowledge.open(path, maria)
  data.pins.push({
    id: stableId('pin launch board'),
    user_id: maria.id,
    document_id: node.id,
    path,
    title: 'Launch board',
    icon: 'layout-dashboard',
    position: 0,
  })
}
