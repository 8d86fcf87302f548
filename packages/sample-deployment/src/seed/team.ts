import type { PastClock } from '../pastClock.ts'
import type { World } from '../world.ts'
import { seedConnectionLog, seedRoles, seedServices } from './administration.ts'
import { openArchive } from './archive.ts'
import { seedBlueprints } from './blueprints.ts'
import { seedCalendar } from './calendar.ts'
import { seedChats } from './chats.ts'
import { seedDiary } from './diary.ts'
import { seedInbox } from './inbox.ts'
import { seedKnowledge, seedPins } from './knowledge.ts'
import { createTeam } from './people.ts'
import { seedSchedules } from './schedules.ts'
import { seedWorkflows } from './workflows.ts'

export interface TeamOptions {
  /** Folders besides the real ones, for trying large trees. */
  extraFolders?: number
  /** Whether there is a shared root beside the Spaces; older deployments have none. */
  workspace?: boolean
  /** Whether there is a Space of 5,000 files. */
  archive?: boolean
}

/** Northlight: four people, a desk lamp, and a launch three weeks from now, whenever that is. */
export async function seedTeam(
  world: World,
  clock: PastClock,
  { archive = false, extraFolders = 0, workspace = true }: TeamOptions,
) {
  const team = createTeam(world.clock.now())
  world.data.people.push(...Object.values(team))
  seedServices(world)
  seedKnowledge(world, team, workspace)
  seedRoles(world, team)
  seedConnectionLog(world, team)
  await seedChats(world, clock, team)
  seedDiary(world, team.maria)
  seedInbox(world, team)
  await seedSchedules(world, clock, team)
  seedCalendar(world, team)
  seedPins(world, team)
  await seedWorkflows(world, clock, team)
  seedBlueprints(world)
  for (let number = 1; number <= extraFolders; number += 1) {
    world.data.knowledge.create(
      { kind: 'folder', path: `operations/Archive ${number}` },
      team.tomas,
    )
  }
  if (archive) openArchive(world)
  // Nobody was there to hear how all this came about.
  for (const channel of ['knowledge', 'access', 'notifications']) world.events.forget(channel)
}
