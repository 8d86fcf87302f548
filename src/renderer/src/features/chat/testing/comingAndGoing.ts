import { type ChatWindow, openWindow } from './chatWindow'
import type { Acts, Play } from './play'

/** Time passes, windows and people come and go. */
export const comingAndGoing: Acts = {
  wait: [22, ({ world }, _, a, b) => world.pass(a < 0.6 ? 200 + b * 3000 : 3000 + b * 30_000)],
  focus: [5, ({ windows }, window, a) => focusOnly(windows, a < 0.5 ? window : null)],
  switch: [3, (_, window) => window.leave('switch', window.place === 0 ? 1 : 0)],
  logOut: [1, logOut],
  reload: [3, reload],
  restart: [1, restart],
}

export function focusOnly(windows: readonly ChatWindow[], focused: ChatWindow | null) {
  for (const window of windows) window.focus(window === focused)
}

/** And signs in again a moment later. */
async function logOut({ program, windows, words, world }: Play, window: ChatWindow) {
  const { place } = window
  words.logOut(place)
  const others = windows.filter((each) => each !== window && each.place === place)
  await window.leave('logout', null)
  for (const other of others) other.show(null)
  program.logOut(place)
  await world.pass(500)
  program.logIn(place)
  for (const each of [window, ...others]) each.show(place)
}

async function reload({ program, windows, world }: Play, window: ChatWindow) {
  window.close()
  windows[windows.indexOf(window)] = openWindow(world, program, window.place)
  await world.pass(100)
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
