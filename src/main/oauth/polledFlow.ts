import type { HostLinks, HostWindow } from '@loomwell/desktop-host'
import type { JsonRecord } from '@shared/json/records'
import { sleep, type Clock } from '@shared/time/clock'
import { httpJson, isNotFound, LoomwellClientError } from '../loomwellClient/transport'
import { focusWindow } from '../windows/messages'
import type { ReadAnswer } from './answers'

const FLOW_TIMEOUT_MS = 300_000
const POLL_PAUSE_MS = 500
const POLL_TIMEOUT_MS = 10_000

export interface FlowDeps {
  links: HostLinks
  clock: Clock
  /** Remembers which deployment was asked for each claim; links that name others are not followed. */
  startedClaims: Map<string, string>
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
  { links, clock, startedClaims }: FlowDeps,
): Promise<JsonRecord> {
  const post = (path: string, body: JsonRecord, timeoutMs?: number) =>
    httpJson(baseUrl, 'POST', path, { body, accessToken, timeoutMs, clock })

  const start = flow.readStart(await post(flow.startPath, startBody))
  const { claim_id: claimId } = start
  // No deployment takes over a claim of another by its name.
  if (typeof claimId === 'string' && !startedClaims.has(claimId))
    startedClaims.set(claimId, baseUrl)
  await links.open(String(start.url))

  const claim = Object.fromEntries(flow.pollMembers.map((name) => [name, start[name]]))
  const deadline = clock.monotonic() + FLOW_TIMEOUT_MS
  while (clock.monotonic() < deadline) {
    try {
      const result = flow.readResult(await post(flow.pollPath, claim, POLL_TIMEOUT_MS))
      focusWindow(win)
      return result
    } catch (error) {
      // The deployment does not know yet.
      if (!isNotFound(error)) throw error
    }
    await sleep(clock, Math.min(POLL_PAUSE_MS, deadline - clock.monotonic()))
  }
  throw new LoomwellClientError('backend_error', flow.timedOut)
}
