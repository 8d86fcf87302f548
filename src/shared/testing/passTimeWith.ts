import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { TestClock } from './testClock'

const STEP_MS = 200
/** A socket opens in fewer turns of the event loop. */
const QUIET_TURNS = 8

/** Returns what lets time pass for these deployments and whoever talks to them. What is on its way takes no time. */
export function passTimeWith(clock: TestClock, deployments: readonly SampleDeployment[]) {
  const isAnswering = () =>
    deployments.some(({ traffic }) =>
      traffic.requests.slice(-20).some(({ status }) => status === null),
    )
  const news = () =>
    deployments.flatMap(({ sockets, traffic: { frames, requests } }) => [
      sockets.open,
      frames.at(-1),
      requests.at(-1),
      requests.at(-1)?.status,
    ])

  async function arrive() {
    for (let quiet = 0; quiet < QUIET_TURNS; quiet += 1) {
      const before = news()
      await new Promise(setImmediate)
      if (news().some((each, index) => each !== before[index])) quiet = 0
    }
  }

  return async function pass(ms: number) {
    const until = clock.now() + Math.round(ms)
    while (clock.now() < until) {
      const [soonest = ms] = isAnswering() ? [0] : clock.pending()
      await clock.advance(Math.min(Math.max(soonest, STEP_MS), until - clock.now()))
      await arrive()
    }
  }
}
