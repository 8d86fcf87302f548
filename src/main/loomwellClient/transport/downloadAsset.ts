import { assetContentOf, fetchFromDeployment, type AssetContent } from '@shared/loomwellProtocol'
import { systemClock, type Clock } from '@shared/time/clock'
import { describeFailure, LoomwellClientError, parseResponseError, requestTimedOut } from './errors'
import { createStallWatchdog } from './uploadAttempt'

/** The longest wait for the answer's head, and then between two pieces of its body. */
const DOWNLOAD_IDLE_TIMEOUT_MS = 30_000
const DOWNLOAD_MAX_MS = 10 * 60_000
/** A file is held in memory, here and in the page. */
const DOWNLOAD_MAX_BYTES = 512 * 1024 ** 2

export async function downloadAsset(
  url: string,
  accessToken: string,
  clock: Clock = systemClock,
): Promise<AssetContent> {
  const limit = new AbortController()
  const stall = createStallWatchdog(clock, DOWNLOAD_IDLE_TIMEOUT_MS, () => limit.abort())
  let stopTotal = () => {}
  try {
    stall.reset()
    const headers = { Authorization: `Bearer ${accessToken}` }
    const response = await fetchFromDeployment(url, { headers, signal: limit.signal })
    stall.reset()
    stopTotal = clock.after(DOWNLOAD_MAX_MS, () => limit.abort())
    if (!response.ok) throw await parseResponseError(response)
    refuseTooLarge(Number(response.headers.get('content-length')))
    return assetContentOf(response.headers, await readBytes(response, stall.reset))
  } catch (failure) {
    if (failure instanceof LoomwellClientError) throw failure
    if (limit.signal.aborted) throw requestTimedOut()
    const reason = `Failed to fetch asset: ${describeFailure(failure)}`
    throw new LoomwellClientError('backend_error', reason)
  } finally {
    stall.clear()
    stopTotal()
    // Ends what is still under way, too.
    limit.abort()
  }
}

function refuseTooLarge(length: number) {
  if (length <= DOWNLOAD_MAX_BYTES) return
  throw new LoomwellClientError('backend_error', 'This file is too large to be opened here.')
}

async function readBytes(response: Response, onLife: () => void): Promise<Uint8Array> {
  const chunks: Uint8Array[] = []
  let length = 0
  for await (const chunk of response.body ?? []) {
    if (chunk.length === 0) continue
    onLife()
    length += chunk.length
    refuseTooLarge(length)
    chunks.push(chunk)
  }
  const bytes = new Uint8Array(length)
  let position = 0
  for (const chunk of chunks) {
    bytes.set(chunk, position)
    position += chunk.length
  }
  return bytes
}
