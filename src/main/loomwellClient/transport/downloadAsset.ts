/*
 * Fetches an asset into memory under two time limits that share one `AbortController`. The stall
 * watchdog starts before the request and again with the head and the pieces of the body; the total
 * limit starts once the head is there. Failures leave as `LoomwellClientError`, and both timers
 * end either way.
 */
import {
  AnswerTooLongError,
  assetContentOf,
  fetchFromDeployment,
  MAX_FILE_BYTES,
  readBytes,
  type AssetContent,
} from '@shared/loomwellProtocol'
import { systemClock, type Clock } from '@shared/time/clock'
import { describeFailure, LoomwellClientError, parseResponseError, requestTimedOut } from './errors'
import { createStallWatchdog } from './uploadAttempt'

/** The longest wait for the answer's head, and then between two pieces of its body. */
const DOWNLOAD_IDLE_TIMEOUT_MS = 30_000
const DOWNLOAD_MAX_MS = 10 * 60_000

export async function downloadAsset(
  url: string,
  accessToken: string,
  clock: Clock = systemClock,
): Promise<AssetContent> {
  const limit = new AbortController()
  const stall = createStallWatchdog(clock, DOWNLOAD_IDLE_TIMEOUT_MS, () => limit.abort())
  // Does nothing until the head has come, so that `finally` can call it after an early failure.
  let stopTotal = () => {}
  try {
    stall.reset()
    const headers = { Authorization: `Bearer ${accessToken}` }
    const response = await fetchFromDeployment(url, { headers, signal: limit.signal })
    stall.reset()
    stopTotal = clock.after(DOWNLOAD_MAX_MS, () => limit.abort())
    if (!response.ok) throw await parseResponseError(response)
    const bytes = await readBytes(response, MAX_FILE_BYTES, stall.reset)
    return assetContentOf(response.headers, bytes)
  } catch (failure) {
    if (failure instanceof LoomwellClientError) throw failure
    // Asked before the failure itself is described, because an abort would otherwise read as a
    // failed fetch.
    if (limit.signal.aborted) throw requestTimedOut()
    if (failure instanceof AnswerTooLongError) throw tooLarge()
    const reason = `Failed to fetch asset: ${describeFailure(failure)}`
    throw new LoomwellClientError('backend_error', reason)
  } finally {
    stall.clear()
    stopTotal()
    // Ends what is still under way, too.
    limit.abort()
  }
}

const tooLarge = () =>
  new LoomwellClientError('backend_error', 'This file is too large to be opened here.')
