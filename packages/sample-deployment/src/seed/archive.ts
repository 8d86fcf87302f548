/*
 * Builds one large Space on request: a folder for each past year, boxes inside it, notes inside
 * those. Every level takes the path of the one above, and the Space is announced once, when
 * everything is in it.
 */
import { DAY, isoTime } from '../clock.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * 10 years of 5 boxes with 100 notes make 5,000 files, in 61 folders: 1 + 10 + 50.
 */
const YEARS = 10
const FOLDERS_A_YEAR = 5
const FILES_A_FOLDER = 100

/** A Space of 5,000 files, for trying what a large team has. It is there only when somebody asks for it. */
export function openArchive({ clock, data }: Pick<World, 'clock' | 'data'>) {
  const { knowledge, people } = data
  const [owner] = people
  // Does nothing without a person to own it, and nothing the second time.
  if (!owner || knowledge.spaces.some(({ code }) => code === 'archive')) return
  const quiet = { isQuiet: true }
  const space = {
    id: stableId('space archive'),
    name: 'Archive',
    code: 'archive',
    audience: 'deployment' as const,
    everyone_role: 'writer' as const,
    members: [{ user_id: owner.id, role: 'admin' as const }],
    granted_by_roles: [],
  }
  knowledge.spaces.push(space)
  const created_at = isoTime(clock.now() - 400 * DAY)
  const folder = (path: string) => {
    knowledge.create({ kind: 'folder', path, created_at }, owner, quiet)
    return path
  }
  const thisYear = new Date(clock.now()).getUTCFullYear()
  folder(space.code)
  for (let year = 1; year <= YEARS; year += 1) {
    // Starts with last year: in 2030 the folders run from 2029 back to 2020.
    const place = folder(`${space.code}/${thisYear - year}`)
    for (let box = 1; box <= FOLDERS_A_YEAR; box += 1) {
      const inside = folder(`${place}/Box ${box}`)
      for (let number = 1; number <= FILES_A_FOLDER; number += 1) {
        // 7 becomes "007", so sorting by name also sorts by number.
        const name = `Note ${String(number).padStart(3, '0')}`
        const path = `${inside}/${name}.md`
        // Made from the whole path, because "Note 001" exists in every box.
        const id = stableId(`node ${path}`)
        const content = `# ${name}\n\nKept from ${thisYear - year}.\n`
        const node = { id, kind: 'document' as const, path, content, created_at }
        knowledge.create({ ...node, classification: 'internal' }, owner, quiet)
      }
    }
  }
  knowledge.announceSpace(space, 'created')
}
