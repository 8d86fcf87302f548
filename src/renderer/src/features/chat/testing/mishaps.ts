/*
 * Disturbs the deployment of a window: sockets drop or hang, connections are refused, requests
 * meet faults, and tokens expire. A mishap that lasts gives its end to passes, which sets a timer
 * and also files the end under remedies. The numbers a and b decide on kind, target and duration.
 */
import { pick } from '@shared/testing/randomFrom'
import type { ChatWindow } from './chatWindow'
import type { Acts, Play } from './play'

/** What goes wrong with the deployment of a window, and with the way there. */
export const mishaps: Acts = {
  drop: [
    4,
    ({ world }, { place }, a) =>
      world.deployments[place].sockets.drop(pick([1006, 1006, 1011, 1012], a) ?? 1006),
  ],
  hang: [
    3,
    (play, { place }, a, b) =>
      passes(
        play,
        b * 40_000,
        play.world.deployments[place].sockets.hang(a < 0.5 ? 'answers' : 'all'),
      ),
  ],
  refuse: [
    2,
    ({ world }, { place }, a) => world.deployments[place].sockets.refuse(Math.ceil(a * 12)),
  ],
  fault: [7, fail],
  outage: [3, goDown],
  expire: [3, expire],
  noRenewal: [2, refuseRenewal],
}

/** It ends after that time, or when everything is put right. */
function passes({ remedies, world }: Play, ms: number, end: () => void) {
  // An end can be called by the timer and as a remedy, so it must bear being run twice.
  remedies.push(end)
  world.clock.after(Math.round(ms), end)
}

const PATHS = [
  /chat-conversations/,
  /chat-conversations\/[^/]+$/,
  /chat-conversations$/,
  /scoped$/,
  /./,
]
const FAULTS = [
  { answer: { status: 500 } },
  { answer: { status: 503 } },
  { delayMs: 5000 },
  { delayMs: 40_000 },
  { cut: 'answer' },
  { cut: 'request' },
] as const

function fail({ world }: Play, { place }: ChatWindow, a: number, b: number) {
  // Since a already picks the path, the count comes from its later digits: 0.5 gives 48.5, the
  // fraction 0.5, and so 1 + 2 = 3 times. The result lies between 1 and 4.
  const times = 1 + Math.floor(((a * 97) % 1) * 4)
  world.deployments[place].faults.add({ path: pick(PATHS, a), times, ...pick(FAULTS, b) })
}

async function goDown(play: Play, { place }: ChatWindow, a: number, b: number) {
  const deployment = play.world.deployments[place]
  if (play.isDown.has(place)) return
  // Marked before the wait, so that a second outage of the same place stops at the check above.
  play.isDown.add(place)
  await deployment.goDown()
  // With b at 0.5 the outage lasts 15 seconds, or 450 when a is 0.8 or more.
  passes(play, a < 0.8 ? b * 30_000 : b * 900_000, () => {
    // Only the first call finds the mark, so the deployment is brought back once.
    if (play.isDown.delete(place)) void deployment.comeBack()
  })
}

/** The token runs out; half of the time the program has another one by then. */
function expire({ windows, world }: Play, { place }: ChatWindow, a: number) {
  const { data, sessions } = world.deployments[place]
  sessions.expireAccessTokens(data.people[0]?.id ?? '')
  if (a < 0.5) for (const { rotateToken } of windows) rotateToken()
}

function refuseRenewal(play: Play, _: ChatWindow, a: number) {
  const { renewal } = play.world
  renewal.works = false
  passes(play, a * 60_000, () => void (renewal.works = true))
}
