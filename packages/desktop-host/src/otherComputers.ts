import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/**
 * Some people find the same home folder on several computers, and no socket leads from one to the other. Two programs
 * would write over each other's files and use up each other's sign-ins. So the one that runs names its computer in a
 * file, and leaves when it is wanted elsewhere. This says which file.
 */
const markIn = (directory: string) => join(directory, 'computer')

/** How soon the program hears that it is wanted elsewhere. */
const LOOK_MS = 3_000
const SIGN_OF_LIFE_MS = 30_000
/** Without a sign of life for so long, the program has crashed there, or the file is a copy from an old computer. */
const SILENCE_MS = 90_000
/** Longer than a program takes to notice and to end. */
const PATIENCE_MS = 20_000
const ASK_MS = 200

interface Mark {
  computer: string
  seenAt: number
  isWanted: boolean
}

function read(directory: string): Mark | null {
  try {
    const [computer = '', seenAt, wanted] = readFileSync(markIn(directory), 'utf8').split(' ')
    return { computer, seenAt: Number(seenAt), isWanted: wanted !== undefined }
  } catch {
    return null
  }
}

function write(directory: string, { computer, seenAt, isWanted }: Mark) {
  const file = markIn(directory)
  const unfinished = `${file}.${hostname()}.${process.pid}`
  try {
    writeFileSync(unfinished, `${computer} ${seenAt}${isWanted ? ' wanted' : ''}`, { mode: 0o600 })
    renameSync(unfinished, file)
  } catch {
    // A full disk is no reason not to run.
    remove(unfinished)
  }
}

/** Has a program that runs on another computer end there. Rejects when it has to go on. */
export async function fetchFromOtherComputer(directory: string): Promise<void> {
  const found = read(directory)
  if (!found || found.computer === hostname()) return
  if (!(Math.abs(Date.now() - found.seenAt) < SILENCE_MS)) return
  write(directory, { ...found, isWanted: true })
  const giveUpAt = performance.now() + PATIENCE_MS
  while (performance.now() < giveUpAt) {
    await sleep(ASK_MS)
    const mark = read(directory)
    if (mark?.computer !== found.computer) return
    if (!mark.isWanted) {
      throw new Error(`It is still busy on the computer “${mark.computer}”. Quit it there first.`)
    }
  }
}

export interface Place {
  /** False once the program runs on another computer, which may have waited in vain for one that slept. */
  isHere(): boolean
  forget(): void
}

/** Says that the program runs here. `leave` ends it where that costs nothing, and returns whether it does. */
export function stayHere(directory: string, leave: () => boolean): Place {
  // As it was called at the start: a computer may be renamed meanwhile.
  const computer = hostname()
  let seenAt = 0
  function say() {
    seenAt = Date.now()
    write(directory, { computer, seenAt, isWanted: false })
  }
  const isHere = () => (read(directory)?.computer ?? computer) === computer
  function look() {
    const mark = read(directory)
    if (mark?.isWanted || !isHere()) {
      if (!leave()) say()
    } else if (!mark || Date.now() - seenAt > SIGN_OF_LIFE_MS) say()
  }
  say()
  const looking = setInterval(look, LOOK_MS).unref()
  return {
    isHere,
    forget() {
      clearInterval(looking)
      if (isHere()) remove(markIn(directory))
    },
  }
}

function remove(file: string) {
  try {
    rmSync(file, { force: true })
  } catch {
    // The program may not write there any more.
  }
}
