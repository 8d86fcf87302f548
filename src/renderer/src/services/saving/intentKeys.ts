import { uniqueId } from '@shared/ids/uniqueId'
import { isOutcomeUnknown } from '../loomwell/transport'
import { onePerName } from '../session/onePerConnection'

/** What was asked for last, as long as nobody knows whether it has taken effect. */
export interface ChangePlace {
  unsettled?: { readonly intent: string; readonly key: string }
}

export interface IntentKeys {
  /**
   * Sends a change with its key. Whoever asks for the same again gets the same key until the change is settled: its
   * outcome is known, its person has seen the result, or they have asked for something else.
   */
  send<T>(intent: string, write: (key: string) => Promise<T>): Promise<T>
  /** The person has seen what has become of the last change: whoever asks for the same again wants it again. */
  settle(): void
}

/**
 * The idempotency keys of one thing that people ask for, so that a deployment does it once, however often it is sent.
 * The intent is a text that says all that is to change:
 *
 *     const keys = createIntentKeys()
 *     await keys.send(JSON.stringify(draft), (key) => api.create({ ...draft, idempotency_key: key }))
 *
 * Two things that can be asked for side by side have keys of their own: the second would settle the first.
 */
export function createIntentKeys(place: ChangePlace = {}): IntentKeys {
  const settle = () => void delete place.unsettled
  return {
    settle,
    async send(intent, write) {
      const { unsettled } = place
      const change = unsettled?.intent === intent ? unsettled : { intent, key: uniqueId() }
      place.unsettled = change
      const end = () => place.unsettled === change && settle()
      try {
        const answer = await write(change.key)
        end()
        return answer
      } catch (failure) {
        if (!isOutcomeUnknown(failure)) end()
        // What people have seen while it was on its way may be older.
        else place.unsettled ??= change
        throw failure
      }
    },
  }
}

/** The keys of what can be asked for again on another visit of the page. They last as long as the session. */
export const intentKeysOf = onePerName(() => createIntentKeys())
