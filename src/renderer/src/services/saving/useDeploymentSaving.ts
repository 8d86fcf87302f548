import { isOverdue } from '@shared/async/timeLimit'
import type { SaveOptions, Saving } from '@renderer/kit/lib/createSaving'
import { type UsedSaving, useSaving } from '@renderer/kit/lib/useSaving'
import { formatLoomwellError, isOutcomeUnknown } from '../loomwell/transport'
import { usePlatform } from '../session/platform'

/** After so long nobody knows whether a change has taken effect. */
export const CHANGE_LIMIT_MS = 30_000

/** What people read when a change could not be saved, unless a form knows better. */
export const wordDeploymentFailure = (cause: unknown): string =>
  isOverdue(cause)
    ? 'The server has not answered. Your change may have been saved all the same.'
    : formatLoomwellError(cause)

/** How a change at the deployment is saved: for controllers, which give it to `saving.save`. */
export const deploymentSave = (subject: string, options: SaveOptions = {}): SaveOptions => ({
  subject,
  limitMs: CHANGE_LIMIT_MS,
  isUnknown: isOutcomeUnknown,
  failure: wordDeploymentFailure,
  ...options,
})

/**
 * Saves a change at the deployment: for at most 30 seconds, after which nobody knows whether it has taken effect.
 * People who have left by then read the outcome in a toast, which begins with the subject.
 *
 *     const { save, isSaving, error, notice } = useDeploymentSaving('Account')
 *     …
 *     if (await save((signal) => api.saveProfile(draft, signal))) refresh()
 *
 * What would be there twice if it were sent twice needs a key (`createIntentKeys`), or a look at what is there:
 *
 *     save((signal) => api.addRule(draft, signal), {
 *       hasArrived: async (signal) => (await api.rules(signal)).some((rule) => isNewAndSame(rule, draft)),
 *     })
 *
 * Which entries are new is known to `createSentEntry`, also where people correct one and send it again.
 */
export function useDeploymentSaving(
  subject: string,
  options: SaveOptions = {},
  /** As for `useSaving`. */
  saving?: Saving,
): UsedSaving {
  const { clock } = usePlatform()
  return useSaving(deploymentSave(subject, options), clock, saving)
}
