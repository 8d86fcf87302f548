import { uniqueId } from '@shared/ids/uniqueId'
import { isOutcomeUnknown } from './loomwell/transport'

/** Where keys lie until their change is settled. A `Map` will do; a caller may keep them for longer. */
export type KeyPlace = Pick<Map<string, string>, 'get' | 'set' | 'delete'>

export interface IntentKeys {
  /**
   * Sends a change with its key. The same intent gets the same key again while nobody knows whether the last
   * attempt has taken effect.
   */
  send<T>(intent: string, write: (key: string) => Promise<T>): Promise<T>
  /** The key for an attempt that the caller makes itself. */
  keyFor(intent: string): string
  /** Whether a change has taken effect is known now: the next one like it is another change. */
  settle(intent: string): void
}

/**
 * One idempotency key for each intended change, so that a deployment carries it out once, however often it is
 * sent. The intent is a text that says all that is to change:
 *
 *     const keys = createIntentKeys()
 *     await keys.send(JSON.stringify(['create', draft]), (key) => api.create({ ...draft, idempotency_key: key }))
 *
 * Make the keys where they outlive the form: whoever closes it after a lost answer and tries again means the
 * same change.
 */
export function createIntentKeys(place: KeyPlace = new Map()): IntentKeys {
  function keyFor(intent: string): string {
    const key = place.get(intent) ?? uniqueId()
    place.set(intent, key)
    return key
  }

  return {
    keyFor,
    settle: (intent) => void place.delete(intent),
    async send(intent, write) {
      try {
        const answer = await write(keyFor(intent))
        place.delete(intent)
        return answer
      } catch (failure) {
        if (!isOutcomeUnknown(failure)) place.delete(intent)
        throw failure
      }
    },
  }
}
