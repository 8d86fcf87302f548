import { atEnd } from '@shared/testing/atEnd'
import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { it } from 'vitest'
import { createAccessWorld } from './testing/accessWorld'
import { planDay, playDay } from './testing/playDay'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of how access is changed. */
const rounds = attackRounds(10)

it(
  'a change of access happens once or not at all, as its person has seen and been told, whatever people do and whatever fails',
  { timeout: attackTimeout(rounds) },
  async () => {
    const world = await createAccessWorld()
    atEnd(world.deployment.close)
    await attack({ rounds, plan: planDay, play: (steps, tell) => playDay(world, steps, tell) })
  },
)
