import { latest } from '@shared/async/latest'
import { failureMessage, formatLoomwellError, LoomwellHttpError } from '../loomwell/transport'

/**
 * What people finish in their browser, where nobody sees whether they have closed the page. So they may begin
 * anew at any time: whatever succeeds counts, and only the newest visit can fail.
 */
export interface BrowserVisits {
  isUnderWay(name: string): boolean
  /** Resolves with null when it no longer matters how this visit ended. `replaced` fires with the next one. */
  run<Answer>(
    name: string,
    visit: (replaced: AbortSignal) => Promise<Answer>,
  ): Promise<Answer | null>
}

export function createBrowserVisits(): BrowserVisits {
  const newest = new Map<string, AbortSignal>()
  const attempts = new Map<string, ReturnType<typeof latest>>()
  return {
    isUnderWay: (name) => newest.has(name),
    async run(name, visit) {
      const next = attempts.get(name) ?? latest()
      attempts.set(name, next)
      const replaced = next()
      newest.set(name, replaced)
      try {
        const answer = await visit(replaced)
        newest.delete(name)
        return answer
      } catch (failure) {
        if (newest.get(name) !== replaced) return null
        newest.delete(name)
        throw failure
      }
    },
  }
}

/** What people did themselves, such as closing the page or saying no there, is no error of the server. */
export const wordVisitFailure = (failure: unknown): string =>
  failure instanceof LoomwellHttpError && failure.httpStatus > 0
    ? formatLoomwellError(failure)
    : failureMessage(failure, 'Connection failed. Please try again.')
