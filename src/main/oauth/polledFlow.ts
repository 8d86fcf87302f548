import type { HostLinks, HostWindow } from '@loomwell/desktop-host'
import type { JsonRecord } from '@shared/json/records'
import { isStrayPage } from '@shared/loomwellProtocol'
import { sleep, type Clock } from '@shared/time/clock'
import { httpJson, isNotFound, LoomwellClientError } from '../loomwellClient/transport'
import { focusWindow } from '../windows/messages'
import type { ActivePerson } from './activePerson'
import type { ReadAnswer } from './answers'
import { openConsentPage } from './openConsentPage'
import type { StartedClaims } from './startedClaims'

const FLOW_TIMEOUT_MS = 300_000
const POLL_PAUSE_MS = 500
const POLL_TIMEOUT_MS = 10_000

export interface FlowDeps {
  links: HostLinks
  clock: Clock
  startedClaims: Pick<StartedClaims, 'add'>
  getActivePerson(): ActivePerson | null
}

export interface FlowOptions {
  /** The API base of the deployment that the flow belongs to. */
  baseUrl: string
  /** Comes to the front once the user is done in the browser. */
  win: HostWindow
}

/** An authorization whose outcome the deployment keeps until the program asks for it. */
export interface PolledFlow {
  startPath: string
  readStart: ReadAnswer
  pollPath: string
  /** The members of the start answer by which the deployment knows the flow again. */
  pollMembers: readonly string[]
  readResult: ReadAnswer
  timedOut: string
}

/** Sends the user to the browser and waits until the deployment knows what they did there. */
export async function runPolledFlow(
  flow: PolledFlow,
  startBody: JsonRecord,
  { baseUrl, win, accessToken }: FlowOptions & { accessToken?: string },
  { links, clock, startedClaims, getActivePerson }: FlowDeps,
): Promise<JsonRecord> {
  // Another one may be signed in by the time the deployment answers.
  const person = accessToken === undefined ? null : getActivePerson()
  const post = (path: string, body: JsonRecord, timeoutMs?: number) =>
    httpJson(baseUrl, 'POST', path, {
      body,
      // The one from the beginning may run out while the person is in the browser.
      accessToken: person?.accessToken() ?? accessToken,
      timeoutMs,
      clock,
    })

  const start = flow.readStart(await post(flow.startPath, startBody))
  const { claim_id: claimId } = start
  if (person && typeof claimId === 'string') startedClaims.add(claimId, person)
  await openConsentPage(links, String(start.url))

  const claim = Object.fromEntries(flow.pollMembers.map((name) => [name, start[name]]))
  const deadline = clock.monotonic() + FLOW_TIMEOUT_MS
  while (clock.monotonic() < deadline) {
    const answer = await post(flow.pollPath, claim, POLL_TIMEOUT_MS).catch(acceptPending)
    if (answer !== PENDING) {
      const result = flow.readResult(answer)
      focusWindow(win)
      return result
    }
    await sleep(clock, Math.min(POLL_PAUSE_MS, deadline - clock.monotonic()))
  }
  throw new LoomwellClientError('backend_error', flow.timedOut)
}

const PENDING = Symbol('pending')

/** The deployment does not know yet, or is out of reach while the person goes on in the browser. */
function acceptPending(failure: unknown): typeof PENDING {
  if (!(failure instanceof LoomwellClientError)) throw failure
  const isAway = failure.status === undefined || failure.status >= 502 || isStrayPage(failure)
  if (isAway || isNotFound(failure)) return PENDING
  throw failure
}
