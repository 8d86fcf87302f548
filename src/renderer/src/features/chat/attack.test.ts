import { atEnd } from '@shared/testing/atEnd'
import { attack, attackRounds, attackTimeout } from '@shared/testing/attack'
import { it, vi } from 'vitest'
import { showFrames } from './testing/display'
import { planDay, playDay } from './testing/playDay'
import { createWorld } from './testing/world'

/** Set `ATTACK_ROUNDS` to a few thousand after a change of how messages are sent and followed. */
const rounds = attackRounds(30)

it(
  'no message is lost, sent twice or mixed up, and every chat comes to rest, whatever people do and whatever fails',
  { timeout: attackTimeout(rounds) },
  async () => {
    const world = await createWorld()
    atEnd(async () => void (await world.end()))
    showFrames(world.clock)
    // A spy would keep all that they say.
    vi.stubGlobal('console', { debug() {}, info() {}, warn() {}, error() {} })
    await attack({ rounds, plan: planDay, play: (steps, tell) => playDay(world, steps, tell) })
  },
)
