import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { atEnd } from '@shared/testing/atEnd'
import { it } from 'vitest'
import { planDay, playDay } from './testing/playDay'
import { createWorld } from './testing/world'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of how people answer runs. */
const rounds = attackRounds(10)

it(
  'a run gets every answer once, to what its person saw, and goes on, whatever fails',
  { timeout: attackTimeout(rounds) },
  async () => {
    const world = await createWorld()
    atEnd(world.end)
    await attack({ rounds, plan: planDay, play: (steps, tell) => playDay(world, steps, tell) })
  },
)
