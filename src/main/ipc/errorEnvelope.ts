import { LW_ERROR_MARKER, type ErrorEnvelope } from '@shared/bridge'
import { isStrayPage } from '@shared/loomwellProtocol'
import { LoomwellClientError } from '../loomwellClient/transport'

/**
 * Returns a failed deployment request as a value, so that its code and status survive the way to the
 * page. Every other failure rejects. A detail may hold anything; only that of `active_runs` is for
 * pages, and that a web page has come in place of an answer.
 */
export async function withLoomwellErrorEnvelope<T>(
  run: () => Promise<T>,
): Promise<T | ErrorEnvelope> {
  try {
    return await run()
  } catch (error) {
    if (!(error instanceof LoomwellClientError)) throw error
    const { code, status, message, retryAfterMs } = error
    const isForPages = code === 'active_runs' || isStrayPage(error)
    const detail = isForPages ? error.detail : undefined
    const shown = { code, status, message, detail, retryAfterMs }
    return { [LW_ERROR_MARKER]: JSON.stringify(shown) }
  }
}
