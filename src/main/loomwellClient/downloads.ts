/*
 * Downloads an asset into memory under two time limits, one for silence and one for the whole
 * body. Both abort the same controller, and `downloadAsset` turns the outcome into an asset or a
 * `LoomwellClientError`.
 */
import { assetContentOf, fetchFromDeployment, type AssetContent } from '@shared/loomwellProtocol'
import { systemClock, type Clock } from '@shared/time/clock'
import {
  createStallWatchdog,
  describeFailure,
  LoomwellClientError,
  parseResponseError,
  requestTimedOut,
} from './transport'

/** The longest wait for the answer's head, and then between two pieces of its body. */
const DOWNLOAD_IDLE_TIMEOUT_MS = 30_000
/**
 * Counted from the arrival of the head. It ends a body that trickles on and so never meets the
 * idle limit.
 */
const DOWNLOAD_MAX_MS = 10 * 60_000

export async function downloadAsset(
  url: string,
  accessToken: string,
  clock: Clock = systemClock,
): Promise<AssetContent> {
  const limit = new AbortController()
  const stall = createStallWatchdog(clock, DOWNLOAD_IDLE_TIMEOUT_MS, () => limit.abort())
  // Does nothing until the timer exists, so `finally` can call it even when the fetch itself
  // failed.
  let stopTotal = () => {}
  try {
    stall.reset()
    const headers = { Authorization: `Bearer ${accessToken}` }
    const response = await fetchFromDeployment(url, { headers, signal: limit.signal })
    stall.reset()
    stopTotal = clock.after(DOWNLOAD_MAX_MS, () => limit.abort())
    if (!response.ok) throw await parseResponseError(response)
    return assetContentOf(response.headers, await readBytes(response, stall.reset))
  } catch (failure) {
    if (failure instanceof LoomwellClientError) throw failure
    // An abort surfaces as an ordinary fetch failure, so the signal is asked before the failure is
    // described.
    if (limit.signal.aborted) throw requestTimedOut()
    const reason = `Failed to fetch asset: ${describeFailure(failure)}`
    throw new LoomwellClientError('backend_error', reason)
  } finally {
    stall.clear()
    stopTotal()
  }
}

async function readBytes(response: Response, onLife: () => void): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  for await (const chunk of response.body ?? []) {
    // An empty chunk is no sign of life and does not restart the idle limit.
    if (chunk.length === 0) continue
    onLife()
    chunks.push(chunk)
  }
  const bytes = new Uint8Array(chunks.reduce((length, chunk) => length + chunk.length, 0))
  // Chunks of 3 and 5 bytes fill an array of 8, at positions 0 and 3.
  let position = 0
  for (const chunk of chunks) {
    bytes.set(chunk, position)
    position += chunk.length
  }
  return bytes
}
