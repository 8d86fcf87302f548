import { CLIENT_ID } from '../loomwell/clientId'

/** Absent in a page that came without encryption, which shares nothing but with a duplicate of its tab. */
const locks = (): LockManager | undefined => globalThis.navigator?.locks

/** Lets the other windows know of this one, for as long as it lives. */
export function announcePage(): void {
  locks()
    // It is announced by whatever keeps something; all but the first find it taken.
    ?.request(CLIENT_ID, { ifAvailable: true }, (lock) => lock && new Promise<never>(() => {}))
    .catch((failure: unknown) => console.warn('Other windows do not know of this one.', failure))
}

/** The client ids of all windows that are open. */
export async function openPages(): Promise<ReadonlySet<string | undefined>> {
  const { held = [] } = (await locks()?.query()) ?? {}
  return new Set(held.map(({ name }) => name))
}
