/*
 * Sets up two sample deployments on one test clock, with the means to let time pass and to disturb
 * the way to them. The number of chats that each has at first is noted, so chatsOf and empty deal
 * only with later ones. One world can serve several runs, with empty between them and end after
 * the last.
 */
import { createSampleDeployment, type SampleDeployment } from '@loomwell/sample-deployment'
import { createWay } from '@shared/testing/mishaps'
import { passTimeWith } from '@shared/testing/passTimeWith'
import { createTestClock } from '@shared/testing/testClock'

/** One of the two deployments. */
export type Place = 0 | 1
export const PLACES: readonly Place[] = [0, 1]

export type World = Awaited<ReturnType<typeof createWorld>>
export type StoredChat = SampleDeployment['data']['chats']['conversations'][number]

const REQUESTS = [
  { path: /chat-conversations/ },
  { path: /chat-conversations\/[^/]+$/ },
  { path: /chat-conversations$/ },
  { path: /scoped$/ },
  {},
]

/** Two deployments, whose time passes when somebody lets it. */
export async function createWorld() {
  const clock = createTestClock()
  const deployments = [
    await createSampleDeployment({ clock }),
    await createSampleDeployment({ clock }),
  ] as const
  const countChats = ({ data }: SampleDeployment) => data.chats.conversations.length
  // With 5 chats at first, chatsOf begins at index 5 and empty cuts back to 5. That holds while
  // new chats are added at the end and none of the first is removed.
  const before = [countChats(deployments[0]), countChats(deployments[1])] as const

  return {
    clock,
    deployments,
    ways: [
      createWay(deployments[0], clock, REQUESTS),
      createWay(deployments[1], clock, REQUESTS),
    ] as const,
    pass: passTimeWith(clock, deployments),

    /** What has begun since the world was created, or was last emptied. */
    chatsOf: (place: Place): readonly StoredChat[] =>
      deployments[place].data.chats.conversations.slice(before[place]),

    /** For the next ones who use it. */
    empty() {
      for (const place of PLACES) {
        const { data, sockets, traffic } = deployments[place]
        sockets.drop(1006)
        // Shortens the list of the deployment in place; a list that chatsOf gave out earlier is a
        // copy and keeps its entries.
        data.chats.conversations.splice(before[place])
        traffic.clear()
      }
    },
    async end() {
      await Promise.all(deployments.map((each) => each.close()))
    },
  }
}
