import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { readdir, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/**
 * Some people find the same home folder on several computers, and no socket leads from one to the other. Two programs
 * would write over each other's files and use up each other's sign-ins. So the one that runs leaves a file with the
 * name of its computer. Whoever starts elsewhere renames that, and the program ends when it misses its file, even after
 * a long sleep. This needs no clocks that agree.
 */
const OPEN = 'open-on-'
const WANTED = 'wanted-from-'

/** How soon the program hears that it is wanted elsewhere. */
const LOOK_MS = 3_000
/** Hardly ever does it take longer to hear of it and to end: by then it has crashed there, or sleeps. */
const PATIENCE_MS = 10_000
const ASK_MS = 200

/** Where else the program seems to be open, or still ends. */
export async function findOtherComputers(directory: string, computer: string): Promise<string[]> {
  const names = (await readdir(directory)).flatMap((file) =>
    [OPEN, WANTED].filter((mark) => file.startsWith(mark)).map((mark) => file.slice(mark.length)),
  )
  return names.filter((name) => name !== computer)
}

/** Has the program end on those computers. Rejects when it has to go on there. */
export async function fetchFrom(computers: readonly string[], directory: string): Promise<void> {
  for (const computer of computers) {
    const request = join(directory, WANTED + computer)
    await rename(join(directory, OPEN + computer), request).catch(() => {
      // Another launch has asked already.
    })
  }
  const giveUpAt = performance.now() + PATIENCE_MS
  while (performance.now() < giveUpAt) {
    const files = await readdir(directory)
    const busy = computers.find((computer) => files.includes(OPEN + computer))
    if (busy) throw new Error(`It is still busy on the computer “${busy}”. Quit it there first.`)
    if (!computers.some((computer) => files.includes(WANTED + computer))) return
    await sleep(ASK_MS)
  }
  for (const computer of computers) await rm(join(directory, WANTED + computer), { force: true })
}

export interface Place {
  /** False once the program runs elsewhere, where it waited in vain for this computer. */
  isOurs(): Promise<boolean>
  forget(): void
}

/** Says that the program runs here. `leave` ends it where that costs nothing, and returns whether it does. */
export function stayHere(directory: string, computer: string, leave: () => boolean): Place {
  const mark = join(directory, OPEN + computer)
  const request = join(directory, WANTED + computer)
  let isLooking = false
  const looking = setInterval(() => void look(), LOOK_MS).unref()

  function say() {
    try {
      writeFileSync(mark, 'The program ends without this file.', { mode: 0o600 })
    } catch {
      // A full disk still takes an empty file. Without any, nobody can ask for the program, but it runs.
      if (!existsSync(mark)) clearInterval(looking)
    }
    remove(request)
  }

  const isOurs = async () => !(await isMissing(mark)) || !(await isMissing(request))

  async function look() {
    // A disk of the network may be silent for minutes.
    if (isLooking) return
    isLooking = true
    if (await isMissing(mark)) {
      const isAwaited = !(await isMissing(request))
      // People are asked once whether it may end.
      if (!isAwaited) clearInterval(looking)
      if (!leave() && isAwaited) say()
    }
    isLooking = false
  }

  say()
  return {
    isOurs,
    forget() {
      clearInterval(looking)
      remove(mark)
      remove(request)
    },
  }
}

/** Only when it opens a file does a computer ask the other end of the network anew. */
const isMissing = (file: string) =>
  readFile(file).then(
    () => false,
    (error: NodeJS.ErrnoException) => error.code === 'ENOENT',
  )

function remove(file: string) {
  try {
    rmSync(file, { force: true })
  } catch {
    // The program may not write there any more.
  }
}
