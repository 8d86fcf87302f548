import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { createTestClock } from '@shared/testing/testClock'

/** One of the two deployments. */
export type Place = 0 | 1
export const PLACES: readonly Place[] = [0, 1]

export type World = Awaited<ReturnType<typeof createWorld>>
export type StoredChat = SampleDeployment['data']['chats']['conversations'][number]

const STEP_MS = 100
/** A socket opens in fewer turns of the event loop. */
const QUIET_TURNS = 8

/** Two deployments, whose time passes when somebody lets it. */
export async function createWorld() {
  const clock = createTestClock()
  const deployments = [
    await createSampleDeployment({ clock }),
    await createSampleDeployment({ clock }),
  ] as const
  const countChats = ({ data }: SampleDeployment) => data.chats.conversations.length
  const before = [countChats(deployments[0]), countChats(deployments[1])] as const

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

  /** What is on its way takes no time. */
  async function arrive() {
    for (let quiet = 0; quiet < QUIET_TURNS; quiet += 1) {
      const before = news()
      await new Promise(setImmediate)
      if (news().some((each, index) => each !== before[index])) quiet = 0
    }
  }

  return {
    clock,
    deployments,
    /** Whether sessions get another token when theirs has run out. */
    renewal: { works: true },

    async pass(ms: number) {
      const until = clock.now() + Math.round(ms)
      while (clock.now() < until) {
        const [soonest = ms] = isAnswering() ? [0] : clock.pending()
        await clock.advance(Math.min(Math.max(soonest, STEP_MS), until - clock.now()))
        await arrive()
      }
    },

    /** What has begun since the world was created, or was last emptied. */
    chatsOf: (place: Place): readonly StoredChat[] =>
      deployments[place].data.chats.conversations.slice(before[place]),

    /** For the next ones who use it: to create another takes longer than all that they do. */
    empty() {
      for (const place of PLACES) {
        const { data, sockets, traffic } = deployments[place]
        sockets.drop(1006)
        data.chats.conversations.splice(before[place])
        traffic.clear()
      }
    },
    end: () => Promise.all(deployments.map((each) => each.close())),
  }
}
