import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { Session } from '../session'
import type { Clock } from '../time/clock'
import type { Acts } from './randomDay'
import { pick } from './randomFrom'

type Fault = Parameters<SampleDeployment['faults']['add']>[0]

const FAULTS: readonly Fault[] = [
  { answer: { status: 500 } },
  { answer: { status: 503 } },
  { delayMs: 5000 },
  { delayMs: 40_000 },
  { delayMs: 40_000, cut: 'request' },
  { cut: 'request' },
  { cut: 'answer' },
  { cut: 'answer', afterBytes: 1 },
]

/** What lies between people and their deployment. */
export type Way = ReturnType<typeof createWay>

/** `targets` are the requests that go wrong. */
export function createWay(
  deployment: SampleDeployment,
  clock: Clock,
  targets: readonly Pick<Fault, 'method' | 'path'>[],
) {
  const { data, faults, origin, sessions, sockets } = deployment
  const remedies: (() => void)[] = []
  const renewals = new Set<() => void>()
  const way = {
    deployment,
    targets,
    isDown: false,
    /** Whether people get another token when theirs has run out. */
    canRenew: true,

    /** Signs somebody in, until `end` is called. `onRenewed` hears of each new token. */
    signIn(userId = data.people[0]?.id ?? '', onRenewed = () => {}) {
      const life = new AbortController()
      const newToken = () => sessions.signIn(userId).access_token
      let token = newToken()
      function renew() {
        token = newToken()
        onRenewed()
      }
      renewals.add(renew)
      const session: Session = {
        instanceId: origin,
        apiBase: `${origin}/v1`,
        userId,
        accessToken: () => token,
        async replaceToken() {
          if (!way.canRenew) throw new Error('The sign-in could not be renewed.')
          renew()
        },
        signal: life.signal,
      }
      const end = () => {
        renewals.delete(renew)
        life.abort()
      }
      return { session, end }
    },
    /** As the program does by itself before a token runs out. */
    renewTokens() {
      for (const renew of renewals) renew()
    },

    /** It ends after that time, or when everything is put right. */
    passes(ms: number, end: () => void) {
      remedies.push(end)
      clock.after(Math.round(ms), end)
    },
    putRight() {
      for (const end of remedies.splice(0)) end()
      faults.clear()
      sockets.refuse(0)
    },
  }
  return way
}

interface Person {
  way: Way
}

/** What goes wrong between somebody and their deployment. */
export const mishaps: Acts<unknown, Person> = {
  drop: [
    4,
    (_, { way }, a) => way.deployment.sockets.drop(pick([1006, 1006, 1011, 1012], a) ?? 1006),
  ],
  hang: [3, hang],
  refuse: [2, (_, { way }, a) => way.deployment.sockets.refuse(Math.ceil(a * 12))],
  fault: [7, fail],
  outage: [3, goDown],
  expire: [3, expire],
  noRenewal: [2, refuseRenewal],
}

/** The connections are dead, and nobody notices until they end. */
function hang(_: unknown, { way }: Person, a: number, b: number) {
  const { sockets } = way.deployment
  const goOn = sockets.hang(a < 0.5 ? 'answers' : 'all')
  way.passes(b * 40_000, () => {
    goOn()
    sockets.drop(1006)
  })
}

function fail(_: unknown, { way }: Person, a: number, b: number) {
  const times = 1 + Math.floor(((a * 97) % 1) * 4)
  way.deployment.faults.add({ ...pick(way.targets, a), times, ...pick(FAULTS, b) })
}

async function goDown(_: unknown, { way }: Person, a: number, b: number) {
  if (way.isDown) return
  way.isDown = true
  await way.deployment.goDown()
  const findAgain = loseSight(way.deployment)
  way.passes(a < 0.8 ? b * 30_000 : b * 900_000, () => {
    if (way.isDown) void way.deployment.comeBack()
    way.isDown = false
    findAgain()
  })
}

const away = new Set<string>()
const { fetch: realFetch } = globalThis

/** Requests fail at once, as in a browser: Node.js forgets some that find no deployment, and they never end. */
function loseSight({ origin }: SampleDeployment) {
  away.add(origin)
  globalThis.fetch = async (target, init) => {
    if (away.has(new URL(target instanceof Request ? target.url : target).origin))
      throw new TypeError('fetch failed')
    return realFetch(target, init)
  }
  return () => {
    away.delete(origin)
    if (away.size === 0) globalThis.fetch = realFetch
  }
}

/** All tokens run out; half of the time people have others by then. */
function expire(_: unknown, { way }: Person, a: number) {
  const { data, sessions } = way.deployment
  for (const { id } of data.people) sessions.expireAccessTokens(id)
  if (a < 0.5) way.renewTokens()
}

function refuseRenewal(_: unknown, { way }: Person, a: number) {
  way.canRenew = false
  way.passes(a * 60_000, () => {
    way.canRenew = true
    way.renewTokens()
  })
}
