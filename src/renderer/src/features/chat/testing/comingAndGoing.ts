import { type ChatWindow, openWindow } from './chatWindow'
import { type } from './mainChat'
import type { ChatActs, Play } from './play'

/** Time passes, windows and people come and go. */
export const comingAndGoing: ChatActs = {
  wait: [22, ({ world }, _, a, b) => world.pass(a < 0.6 ? 200 + b * 3000 : 3000 + b * 30_000)],
  race: [5, race],
  /** The deployment tells nothing for a while, on connections that stay. */
  silence: [
    2,
    (_, { way }, a, b) =>
      way.passes(b * 40_000, way.deployment.sockets.hang(a < 0.5 ? 'answers' : 'all')),
  ],
  switch: [3, (_, window) => window.leave('switch', window.place === 0 ? 1 : 0)],
  logOut: [1, logOut],
  reload: [3, reload],
  restart: [1, restart],
  kill: [1, kill],
}

/** Somebody who types or sends loses no more than the last moment of it. */
const SAVED_MS = 350

/** And signs in again a moment later. */
async function logOut({ program, windows, words, world }: Play, window: ChatWindow) {
  const { place } = window
  words.logOut(place)
  const others = windows.filter((each) => each !== window && each.place === place)
  await window.leave('logout', null)
  for (const other of others) other.show(null)
  const { origin } = world.deployments[place]
  program.logOut(origin)
  await world.pass(500)
  program.logIn(origin)
  for (const each of [window, ...others]) each.show(place)
}

/** The other window ends between two keys that somebody presses in this one, and neither has heard of the other yet. */
async function race(play: Play, window: ChatWindow, a: number) {
  const { windows } = play
  type(play, window, a)
  const reloads = windows.filter((each) => each !== window).map((other) => reload(play, other))
  type(play, window, a)
  await Promise.all(reloads)
}

async function reload({ program, windows, world }: Play, window: ChatWindow) {
  window.close()
  windows[windows.indexOf(window)] = openWindow(world, program, window.place)
  await world.pass(100)
}

/** The program ends without a warning, whatever its windows are about to keep. */
async function kill(play: Play) {
  await play.world.pass(SAVED_MS)
  play.program.kill()
  play.words.kill()
  await restart(play)
}

/** The program ends and starts again. */
async function restart({ program, windows, world }: Play) {
  for (const window of windows) window.close()
  program.restart()
  windows.splice(
    0,
    windows.length,
    ...windows.map(({ place }) => openWindow(world, program, place)),
  )
  await world.pass(100)
}
