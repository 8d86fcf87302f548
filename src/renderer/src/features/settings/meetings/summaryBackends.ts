import type { PublicInstance } from '@shared/bridge'
import type { SelectOption } from '@renderer/kit/controls/Select'

/**
 * The deployments that may read transcripts. Nobody is asked where there is only one, unless it is
 * another than the one that was chosen: transcripts go nowhere else by themselves.
 */
export function summaryBackends(
  instances: readonly Pick<PublicInstance, 'id' | 'displayName' | 'signedIn'>[],
  chosenId: string | undefined,
): { value: string; options: SelectOption<string>[] } {
  const signedIn = instances
    .filter((each) => each.signedIn !== false)
    .map(({ id, displayName }) => ({ value: id, label: displayName }))
  const chosen = signedIn.find(({ value }) => value === chosenId)
  if (chosen) return { value: chosen.value, options: signedIn.length > 1 ? signedIn : [] }
  if (signedIn.length < (chosenId ? 1 : 2)) return { value: '', options: [] }
  const first = chosenId
    ? { value: '', label: 'Choose a signed-in Deployment', hidden: true }
    : { value: '', label: 'The first signed-in Deployment' }
  return { value: '', options: [first, ...signedIn] }
}
