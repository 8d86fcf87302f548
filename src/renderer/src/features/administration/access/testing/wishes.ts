/*
 * Turns two numbers and what a page shows into a change that somebody wants, and judges afterwards
 * whether a carried-out change matches it. `wishFor` pairs a proposal with the stored facts it
 * should add and a test for those it should remove. `isGranted` later holds that expectation
 * against the facts before the change and those added and removed by it. Facts are plain sentences
 * such as `r1 opens s1 reader`, so both sides have to word them alike.
 */
import { pick } from '@shared/testing/randomFrom'
import type { AccessCommand } from '@renderer/services/loomwell/access/accessRecords'
import type { AccessChanges } from '../createAccessChanges'
import { captureCapabilities, captureSpaces, noEdits, updateWith } from '../roles/roleEdits'
import { roleSpaceCommand } from '../spaces/roleSpaceChange'
import type { AccessWorld, CarriedOut } from './accessWorld'
import type { Shown } from './administrationWindow'

/** What somebody wants to change, in the words of what is stored. */
export interface Wish {
  /** The facts that come with it; of those of a new Role the end. */
  adds: readonly string[]
  /**
   * Asked about facts from before the change and about those actually removed, so it must accept
   * exactly the facts that have to go.
   */
  removes(fact: string): boolean
  propose(changes: AccessChanges): Promise<void>
}

/** Whether a change did what was wanted, and nothing else. */
export function isGranted(
  { adds, removes }: Wish,
  { added, before, removed }: CarriedOut,
): boolean {
  // What was already there is not expected as an addition: making a member of somebody who is one
  // must add nothing. Additions are compared by their end, because the id of a new Role is not
  // known beforehand; `r9 is Role 3` satisfies ` is Role 3`.
  const news = adds.filter((fact) => !before.includes(fact))
  return (
    added.length === news.length &&
    news.every((fact) => added.some((each) => each.endsWith(fact))) &&
    before.filter(removes).every((fact) => removed.includes(fact)) &&
    removed.every(removes)
  )
}

const LEVELS = ['reader', 'writer', 'manager'] as const
const KEYS = ['manage_users', 'manage_email', 'view_usage', 'manage_search'] as const
/**
 * Counts for the whole module, so two administrators do not choose the same new name.
 */
let names = 0

/** The numbers choose what somebody wants to change of what they see. */
export function wishFor(world: AccessWorld, shown: Shown, a: number, b: number): Wish | null {
  const { own, profile, role, space } = shown
  const { revision } = profile
  const { people } = world.deployment.data
  const person = pick(people, b)
  if (!person) return null
  // Person, level and direction all come from `b`; multiplying and keeping the fraction makes them
  // vary apart from each other. For b = 0.5, 6.5 leaves 0.5, which is below 0.6, so something is
  // given rather than taken.
  const level = pick(LEVELS, (b * 7) % 1) ?? 'reader'
  const isComing = (b * 13) % 1 < 0.6
  const as = (command: AccessCommand, facts: Omit<Wish, 'propose'>): Wish => ({
    ...facts,
    // Proposes with the revision the page was showing, even if the stored access has moved on
    // since.
    propose: (changes) =>
      changes.propose(command, revision, { person, spaceNames: { [space.id]: space.name } }),
  })
  const nothing = () => false
  const opens = `${role.id} opens ${space.id} `

  const unsaved = noEdits(role, revision, 'capabilities')

  // Functions rather than finished wishes, so that only the chosen one uses up a new name. They
  // also use `opened`, which is assigned below the list and therefore exists only by the time one
  // of them is called.
  const kinds: (() => Wish | null)[] = [
    () => {
      const name = newName()
      const command = { kind: 'role_create', name, capabilities: [], spaces: {} } as const
      return as({ ...command, managed_scope: [] }, { adds: [` is ${name}`], removes: nothing })
    },
    () => {
      const name = newName()
      const is = `${role.id} is `
      return as(
        { kind: 'role_update', role_id: role.id, name },
        { adds: [is + name], removes: (fact) => fact.startsWith(is) },
      )
    },
    () =>
      as(
        { kind: 'role_delete', role_id: role.id },
        { adds: [], removes: (fact) => fact.startsWith(`${role.id} `) },
      ),
    () => {
      // Taking away a membership that does not exist expects no change at all, since no earlier
      // fact matches.
      const has = `${role.id} has ${person.id}`
      return as(
        { kind: 'role_membership_set', role_id: role.id, subject_id: person.id, present: isComing },
        { adds: isComing ? [has] : [], removes: (fact) => !isComing && fact === has },
      )
    },
    () => {
      const key = pick(KEYS, b) ?? ''
      const others = role.capabilities.filter((each) => each !== key)
      // Switches the capability over: if filtering it out shortened nothing, the Role lacked it
      // and gets it. A Role with only `view_usage` loses it when that key is picked.
      const isNew = others.length === role.capabilities.length
      const edits = captureCapabilities(unsaved, role, isNew ? [...others, key] : others)
      const allows = `${role.id} allows ${key}`
      return as(updateWith(role, edits), {
        adds: isNew ? [allows] : [],
        removes: (fact) => !isNew && fact === allows,
      })
    },
    () => {
      const others = role.spaces.filter(({ space_id }) => space_id !== space.id)
      const grant = { space_id: space.id, name: space.name, level }
      const edits = captureSpaces(unsaved, role, isComing ? [...others, grant] : others)
      // Without any edited Space there is nothing to propose, so there is no wish.
      if (Object.keys(edits.spaces).length === 0) return null
      return as(updateWith(role, edits), opened(isComing))
    },
    () => ({
      ...opened(isComing),
      // The command is built from the Role handed to the callback, not from the one on screen.
      propose: (changes) =>
        changes.proposeForRole(
          role.id,
          (current) =>
            roleSpaceCommand(current, {
              spaceId: space.id,
              level: isComing ? level : null,
              own,
              profile,
            }),
          revision,
          { spaceNames: { [space.id]: space.name } },
        ),
    }),
    () => {
      const lets = `${space.id} lets in ${person.id} `
      // The command carries `manager`, while the stored fact to expect says `admin`.
      const stored = { reader: 'reader', writer: 'writer', manager: 'admin' }[level]
      return as(
        {
          kind: 'direct_space_grant_set',
          subject_id: person.id,
          space_id: space.id,
          level: isComing ? level : null,
        },
        replaced(lets, isComing ? stored : null),
      )
    },
  ]
  const opened = (isOpened: boolean) => replaced(opens, isOpened ? level : null)
  // Null both when no kind is picked and when the picked kind finds nothing to change.
  return pick(kinds, a)?.() ?? null
}

/** One fact in the place of all that begin the same. */
const replaced = (beginning: string, end: string | null) => ({
  adds: end === null ? [] : [beginning + end],
  // With the beginning `r1 opens s1 ` and the end `writer`, the fact ending in `reader` has to go
  // and the one ending in `writer` stays. When the end is null, no level is spared.
  removes: (fact: string) => fact.startsWith(beginning) && fact !== `${beginning}${end}`,
})

const newName = () => `Role ${(names += 1)}`
