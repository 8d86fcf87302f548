import { atEnd } from '@shared/testing/atEnd'
import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { it } from 'vitest'
import { createTabbedBrowser } from '@renderer/services/drafts/testing/tabbedBrowser'
import { createWindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import { showFrames } from './testing/display'
import { planDay, playDay } from './testing/playDay'
import { createWorld } from './testing/world'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of how messages are sent and followed. */
const rounds = attackRounds(10)

/** To create a world takes longer than a day in it, but deployments remember all that was ever said. */
const DAYS_IN_A_WORLD = 100

async function openWorld() {
  const world = await createWorld()
  showFrames(world.clock)
  return world
}

it.each([
  ['in windows of the program', createWindowedProgram],
  ['in tabs of a browser', createTabbedBrowser],
])(
  'no message is lost, sent twice or mixed up, and every chat comes to rest, whatever people do %s and whatever fails',
  { timeout: attackTimeout(rounds) },
  async (_, createProgram) => {
    let world = await openWorld()
    let days = 0
    atEnd(() => world.end())
    await attack({
      rounds,
      plan: planDay,
      async play(steps, tell) {
        days += 1
        if (days % DAYS_IN_A_WORLD === 0) {
          await world.end()
          world = await openWorld()
        }
        return playDay(world, steps, tell, createProgram)
      },
    })
  },
)
