import type { Play } from './play'
import { PLACES, type Place, type World } from './world'

/** Nothing goes wrong any more, all agents may do what they ask for, and time passes. */
export async function calmDown({ words, world }: Play, ms = 60_000) {
  for (const way of world.ways) way.putRight()
  for (let passed = 0; passed < ms; passed += 10_000) {
    for (const place of PLACES) allowAll(world, place)
    await world.pass(Math.min(10_000, ms - passed))
    words.look()
  }
}

/** Some minutes at most: what takes longer is a fault. */
export async function calmUntil(play: Play, isSo: () => boolean) {
  for (let minutes = 0; minutes < 10 && !isSo(); minutes += 1) await calmDown(play)
}

function allowAll(world: World, place: Place) {
  const { data } = world.deployments[place]
  for (const chat of world.chatsOf(place)) {
    const asked = [...chat.pending_proposals.splice(0), ...data.runs.pendingApprovals(chat.id)]
    for (const { id } of asked) data.decided(id, 'allow')
  }
}
