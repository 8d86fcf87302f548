import { createSampleDeployment } from '@loomwell/sample-deployment'
import { createWay } from '@shared/testing/mishaps'
import { passTimeWith } from '@shared/testing/passTimeWith'
import { createTestClock } from '@shared/testing/testClock'

export type AccessWorld = Awaited<ReturnType<typeof createAccessWorld>>

/** A change of access that was carried out: the facts that came with it, and those that went. */
export interface CarriedOut {
  draftId: string
  before: readonly string[]
  added: readonly string[]
  removed: readonly string[]
}

const REQUESTS = [
  { path: /\/confirm$/ },
  { path: /\/confirm$/ },
  { path: /drafts\/[^/]+$/ },
  { path: /drafts$/ },
  { path: /receipts/ },
  { path: /profile/ },
  {},
]

/** A deployment with two administrators, whose time passes when somebody lets it. */
export async function createAccessWorld() {
  const clock = createTestClock()
  const deployment = await createSampleDeployment({ clock })
  const { data, settings, sockets, traffic } = deployment
  const { access, knowledge, people } = data
  const carriedOut: CarriedOut[] = []

  /** All that is stored of access, one line for each fact. */
  const facts = (): string[] => [
    ...access.roles.flatMap(({ id, name, capabilities, members, spaces }) => [
      `${id} is ${name}`,
      ...capabilities.map((key) => `${id} allows ${key}`),
      ...members.map((person) => `${id} has ${person}`),
      ...Object.entries(spaces).map(([space, level]) => `${id} opens ${space} ${level}`),
    ]),
    ...knowledge.spaces.flatMap(({ id, members }) =>
      members.map(({ role, user_id }) => `${id} lets in ${user_id} ${role}`),
    ),
  ]

  const confirm = access.confirm
  access.confirm = (draft, ...rest) => {
    const before = facts()
    const revision = access.revision()
    const receipt = confirm(draft, ...rest)
    if (access.revision() > revision) {
      const after = facts()
      carriedOut.push({
        draftId: draft.id,
        before,
        added: after.filter((fact) => !before.includes(fact)),
        removed: before.filter((fact) => !after.includes(fact)),
      })
    }
    return receipt
  }

  const administrators = [people[3], people[0]].flatMap((person) => person ?? [])
  const [other] = people.slice(1)
  if (!other) throw new Error('Nobody works here.')
  for (const role of access.roles)
    if (role.default_key === 'super_admin') role.members = administrators.map(({ id }) => id)
  for (const space of knowledge.spaces)
    space.members = administrators.map(({ id }) => ({ user_id: id, role: 'admin' }))
  const roles = structuredClone(access.roles)
  const members = structuredClone(knowledge.spaces.map((space) => space.members))

  const world = {
    clock,
    deployment,
    administrators,
    carriedOut,
    facts,
    way: createWay(deployment, clock, REQUESTS),
    pass: passTimeWith(clock, [deployment]),

    /** Somebody who is at no window here changes access. */
    changeElsewhere(change: () => void) {
      change()
      access.changed(other, 'access.role_update')
    },
    /** Access is again as it was in the beginning. To create another world takes longer than all that people do. */
    reset() {
      sockets.drop(1006)
      traffic.clear()
      carriedOut.length = 0
      access.log.length = 0
      settings.accessDraftSeconds = 600
      world.changeElsewhere(() => {
        access.roles.splice(0, Infinity, ...structuredClone(roles))
        knowledge.spaces.forEach(
          (space, index) => (space.members = structuredClone(members[index] ?? [])),
        )
      })
    },
  }
  world.reset()
  return world
}
