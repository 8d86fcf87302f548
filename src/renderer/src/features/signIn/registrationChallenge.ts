import type { StoredValues } from '@renderer/kit/lib/storedValues'

/**
 * The registration that awaits the code from an e-mail, one for each deployment. It outlives a reload of
 * the page.
 */
export interface RegistrationChallenges {
  read(origin: string): string | null
  write(origin: string, token: string): void
  remove(origin: string): void
}

export function createRegistrationChallenges(values: StoredValues): RegistrationChallenges {
  const keyOf = (origin: string) =>
    `loomwell.registration.challenge.v1:${encodeURIComponent(origin)}`
  return {
    read: (origin) => values.readText(keyOf(origin)),
    write: (origin, token) => values.writeText(keyOf(origin), token),
    remove: (origin) => values.remove(keyOf(origin)),
  }
}
