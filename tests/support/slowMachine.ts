import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { randomFrom } from '@shared/testing/randomFrom'

const LONGEST_MS = 3000

/**
 * With `SLOW_MACHINE` set to any number, holds up whatever the tests have started, some of it at a time and for a
 * moment each, as a busy machine does: displays, sound servers, browsers, the program, and the tests themselves with
 * their deployments. Another number holds up others.
 */
export function setup(): (() => void) | undefined {
  const seed = Number(process.env.SLOW_MACHINE)
  if (!seed) return
  process.env.TESTS_RUN_BY = String(process.pid)
  const random = randomFrom(seed)
  const oneOf = <Item>(items: Item[]) => items[Math.floor(random() * items.length)]
  const life = new AbortController()
  let held: number[] = []
  const release = () => held.splice(0).forEach((id) => signal(id, 'SIGCONT'))
  process.once('exit', release)

  async function holdUpSome() {
    const running = startedByTests()
    const name = oneOf([...new Set(running.map((each) => each.name))].sort())
    const alike = running.filter((each) => each.name === name).map(({ id }) => id)
    const one = Math.floor(random() * alike.length)
    held = random() < 0.5 ? alike : alike.slice(one, one + 1)
    held.forEach((id) => signal(id, 'SIGSTOP'))
    // Mostly short.
    await sleep(LONGEST_MS * random() ** 3)
    release()
    await sleep(300 * random())
  }
  void (async () => {
    while (!life.signal.aborted) await holdUpSome()
  })()
  return () => life.abort()
}

function signal(id: number, name: 'SIGSTOP' | 'SIGCONT') {
  try {
    process.kill(id, name)
  } catch {
    // It has ended.
  }
}

/** Also what has lost the process that started it, as daemons do. */
function startedByTests() {
  const mark = `TESTS_RUN_BY=${process.pid}\0`
  const read = (id: string, file: string) => {
    try {
      return readFileSync(`/proc/${id}/${file}`, 'latin1')
    } catch {
      // It has ended.
      return ''
    }
  }
  /** Browsers write over the environment of their processes. */
  const isOurs = (id: string): boolean => {
    if (read(id, 'environ').includes(mark)) return true
    const [, parent] = /^PPid:\t([1-9]\d*)/m.exec(read(id, 'status')) ?? []
    return parent !== undefined && isOurs(parent)
  }
  const ids = readdirSync('/proc').filter((id) => /^\d/.test(id) && isOurs(id))
  const running = ids.map((id) => ({ id: Number(id), name: read(id, 'comm').trim() }))
  // Nobody waits for what looks after crashes.
  return running.filter(({ name }) => name && !name.startsWith('chrome_crash'))
}
