import { atEnd } from '@shared/testing/atEnd'
import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { it } from 'vitest'
import { planDay, playDay } from './testing/playDay'
import { createWorld } from './testing/world'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of how schedules are shown and saved. */
const rounds = attackRounds(10)

it(
  'shows the schedules that there are, makes each once and loses no word, whatever people do and whatever fails',
  { timeout: attackTimeout(rounds) },
  async () => {
    const world = await createWorld()
    atEnd(world.end)
    await attack({ rounds, plan: planDay, play: (steps, tell) => playDay(world, steps, tell) })
  },
)
