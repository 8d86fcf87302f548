import { renameSync, rmSync, writeFileSync } from 'node:fs'
import { readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/**
 * Some people find the same home folder on several computers, and no socket leads from one to the other. Two programs
 * would write over each other's files and use up each other's sign-ins. So the running one leaves an empty file, whose
 * name says on which computer it is open. A start on another computer renames that file, and waits until it is gone.
 * This needs no clocks that agree.
 */
const OPEN = 'open-on-'
/** The computer that waits gives the file this name. */
const WANTED = 'wanted-from-'
/** And the running program this one, when it has seen that and ends. */
const ENDING = 'ending-on-'
const MARKS = [OPEN, WANTED, ENDING]

/** How soon the program sees that it is wanted elsewhere. */
const LOOK_MS = 3_000
const ASK_MS = 200
/** After that it has crashed there, or sleeps. */
const SEEN_LIMIT_MS = 10_000
/** After this time the end of the program is forced. */
export const SHUTDOWN_LIMIT_MS = 15_000

/**
 * The mark of each computer. This reads the whole folder, since a computer may remember for a minute whether the disk
 * of a network has a single file.
 */
async function readMarks(directory: string): Promise<Map<string, string>> {
  const marks = new Map<string, string>()
  for (const file of await readdir(directory)) {
    const mark = MARKS.find((each) => file.startsWith(each))
    if (mark) marks.set(file.slice(mark.length), mark)
  }
  return marks
}

/** Another computer on which the program is open, or has crashed. */
export async function findOtherComputer(
  directory: string,
  computer: string,
): Promise<string | undefined> {
  const marks = await readMarks(directory)
  return [...marks.keys()].find((name) => name !== computer)
}

/** Has the program end on that computer, and waits for it. Rejects when it has to go on there. */
export async function endOnOtherComputer(directory: string, computer: string): Promise<void> {
  const fileOf = (mark: string) => join(directory, mark + computer)
  await rename(fileOf(OPEN), fileOf(WANTED)).catch(() => {
    // Another launch has asked already.
  })
  const askedAt = performance.now()
  for (;;) {
    const mark = (await readMarks(directory)).get(computer)
    if (!mark) return
    if (mark === OPEN) {
      throw new Error(`It is still busy on the computer “${computer}”. Quit it there first.`)
    }
    const limit = SEEN_LIMIT_MS + (mark === ENDING ? SHUTDOWN_LIMIT_MS : 0)
    if (performance.now() - askedAt > limit) return rm(fileOf(mark), { force: true })
    await sleep(ASK_MS)
  }
}

export interface OpenMark {
  /** False once the program is open on another computer, which has waited in vain for this one. */
  isThere(): Promise<boolean>
  remove(): void
}

/** Marks the program as open here. `leave` ends it where that costs nothing, and returns whether it does. */
export function markAsOpen(directory: string, computer: string, leave: () => boolean): OpenMark {
  const fileOf = (mark: string) => join(directory, mark + computer)
  const findMark = async () => (await readMarks(directory)).get(computer)
  const removeAll = () => MARKS.forEach((mark) => rmSync(fileOf(mark), { force: true }))
  let looking: NodeJS.Timeout | undefined
  let isLooking = false

  async function look() {
    // A disk of the network may be silent for minutes.
    if (isLooking) return
    isLooking = true
    try {
      const mark = await findMark()
      if (mark === WANTED) renameSync(fileOf(WANTED), fileOf(leave() ? ENDING : OPEN))
      if (!mark) {
        // People are asked once whether it may end.
        clearInterval(looking)
        leave()
      }
    } catch {
      // The disk is away, or the other computer has just stopped waiting. The next look tells.
    }
    isLooking = false
  }

  try {
    // A crash may have left some.
    removeAll()
    writeFileSync(fileOf(OPEN), '')
    looking = setInterval(() => void look(), LOOK_MS).unref()
  } catch {
    // The disk is full, say. Then no other computer can ask for the program, but it runs.
  }
  return {
    isThere: () => findMark().then(Boolean, () => false),
    remove() {
      clearInterval(looking)
      try {
        removeAll()
      } catch {
        // The program may not write there any more.
      }
    },
  }
}
