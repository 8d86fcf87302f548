interface HeldRequest {
  send(): Promise<unknown>
  succeed(answer: unknown): void
  fail(failure: unknown): void
}

const LOST = new TypeError('fetch failed')

/** Requests that wait until somebody decides what becomes of them. */
export function createHeldRequests(random: () => number) {
  const waiting: HeldRequest[] = []
  /** Their senders have given them up, and they will arrive all the same. */
  const late: HeldRequest[] = []

  const takeFrom = (requests: HeldRequest[]) =>
    requests.splice(Math.floor(random() * requests.length), 1)[0]
  const arrive = async (request?: HeldRequest) => void (await request?.send().catch(() => null))
  const answer = async (request?: HeldRequest) =>
    void (await request?.send().then(request.succeed, request.fail))

  return {
    hold: (send: () => Promise<unknown>): Promise<unknown> =>
      new Promise((succeed, fail) => waiting.push({ send, succeed, fail })),

    /** One of them is answered, or it is lost, or its answer is, or it comes late. */
    async letOneGo(): Promise<void> {
      const chance = random()
      if (chance < 0.1) return arrive(takeFrom(late))
      const request = takeFrom(waiting)
      if (!request || chance < 0.7) return answer(request)
      if (chance < 0.8) await arrive(request)
      else if (chance < 0.9) late.push(request)
      request.fail(LOST)
    },

    async answerAll(): Promise<void> {
      while (late.length > 0) await arrive(late.shift())
      while (waiting.length > 0) {
        await answer(waiting.shift())
        await new Promise(setImmediate)
      }
    },
  }
}
