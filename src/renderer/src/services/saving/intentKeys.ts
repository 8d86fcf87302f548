import { uniqueId } from '@shared/ids/uniqueId'
import { isOutcomeUnknown } from '../loomwell/transport'
import type { Connection } from '../session/connection'
import { onePerConnection } from '../session/onePerConnection'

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
 * Whoever closes a form after a lost answer, comes back and tries again means the same change. So make the keys
 * where they outlive it, or keep them in `keyPlaceOf(connection, …)`.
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

/**
 * The keys of messages in one conversation, by their texts. Whoever has gone on to another message may say the same
 * words again later, and means them.
 */
export function createMessageKeys(place: Map<string, string>): Pick<IntentKeys, 'send'> {
  const keys = createIntentKeys(place)
  return {
    send(text, write) {
      for (const former of place.keys()) if (former !== text) place.delete(former)
      return keys.send(text, write)
    },
  }
}

const placesOf = onePerConnection(() => new Map<string, Map<string, string>>())

/** A place for keys that lasts as long as the person is signed in. The subject names whose it is. */
export function keyPlaceOf(connection: Connection, subject: string): Map<string, string> {
  const places = placesOf(connection)
  const place = places.get(subject) ?? new Map<string, string>()
  places.set(subject, place)
  return place
}
