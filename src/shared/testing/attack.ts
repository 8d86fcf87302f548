import { vi } from 'vitest'
import { atEnd } from './atEnd'
import { randomFrom } from './randomFrom'

/** How many sequences an attack plays: a few with each run of the tests, and as many as `ATTACK_ROUNDS` says. */
export const attackRounds = (few: number): number => Number(process.env.ATTACK_ROUNDS ?? few)

/** It covers the search for the shortest sequence, too. */
export const attackTimeout = (rounds: number): number => 2 * SHORTENING_MS + rounds * 2000

const SHORTENING_MS = 120_000

interface Attack<Step> {
  rounds: number
  /** A sequence of what people do and what befalls them. Any step can be left out. */
  plan(random: () => number): Step[]
  /**
   * Plays the steps, and returns what is wrong in the end: its kind, a colon, and the details. `tell` hears how it
   * went.
   */
  play(steps: readonly Step[], tell: (line: string) => void): Promise<readonly string[]>
}

/**
 * Plays random sequences, and fails with the shortest one that still goes wrong. `ATTACK_SEED` names the first of
 * them, and `ATTACK_STEPS` is a single one to be played again.
 */
export async function attack<Step>({ rounds, plan, play }: Attack<Step>): Promise<void> {
  // All that fails says so, and a spy would keep it.
  vi.stubGlobal('console', { debug() {}, info() {}, warn() {}, error() {} })
  atEnd(() => void vi.unstubAllGlobals())
  const { ATTACK_SEED = 1, ATTACK_STEPS } = process.env
  if (ATTACK_STEPS) return playAgain(JSON.parse(ATTACK_STEPS), play)
  const first = Number(ATTACK_SEED)
  for (let seed = first; seed < first + rounds; seed += 1) {
    const steps = plan(randomFrom(seed))
    const failure = await failureOf(steps, play)
    if (!failure) continue
    const shortest = await shorten(steps, async (fewer) => {
      const other = await failureOf(fewer, play)
      return other?.kind === failure.kind
    })
    // Chance may have had a part in it.
    const { message } = (await failureOf(shortest, play)) ?? failure
    throw new Error(`Seed ${seed}: ${message}`)
  }
}

/** A first time is slower than all others, and other things happen then. */
async function playAgain<Step>(steps: readonly Step[], play: Attack<Step>['play']) {
  for (let time = 0; time < 5; time += 1) {
    const failure = await failureOf(steps, play)
    if (failure) throw new Error(failure.message)
  }
}

async function failureOf<Step>(steps: readonly Step[], play: Attack<Step>['play']) {
  const story: string[] = []
  const problems = await play(steps, (line) => story.push(line))
  const [kind] = problems[0]?.split(':', 1) ?? []
  if (!kind) return null
  const again = `ATTACK_STEPS='${JSON.stringify(steps)}' plays it again.`
  return { kind, message: [...problems, '', ...story, '', again].join('\n') }
}

/** Leaves out whatever the failure does without, for as long as there is time. */
async function shorten<Step>(
  steps: readonly Step[],
  fails: (fewer: readonly Step[]) => Promise<boolean>,
): Promise<readonly Step[]> {
  const until = Date.now() + SHORTENING_MS
  let left = steps
  for (let size = Math.ceil(left.length / 2); size >= 1; size = Math.floor(size / 2)) {
    for (let at = 0; at < left.length && Date.now() < until;) {
      const fewer = left.toSpliced(at, size)
      if (await fails(fewer)) left = fewer
      else at += size
    }
  }
  return left
}
