/*
 * Sorts stored values between two homes: a map in memory whose changes are written through the
 * bridge, and the browser's own storage. The local and the session storage share that one map and
 * differ in the test that claims a key for it. Both are handed over before the map is filled, so
 * whoever reads a personal value has to await the promise first.
 */
import type { LoomwellBridge } from '@shared/bridge'
import { keepValuesIn, type ValueStorage } from '@renderer/kit/lib/storedValues'
import { isBriefPersonalKey, isPersonalKey } from './personalValues'

/**
 * From now on the program keeps what tells of a person's work, and the browser the rest. Everything is read
 * once, before the first screen.
 */
export async function keepPersonalValuesInProgram(
  bridge: LoomwellBridge['personalValues'],
): Promise<void> {
  const values = new Map<string, string>()
  const take = (key: string, value: string | null) =>
    void (value === null ? values.delete(key) : values.set(key, value))

  function besides(
    browser: () => Storage,
    isKept: (key: string) => boolean,
    isBrief: boolean,
  ): ValueStorage {
    const keys = () => [...[...values.keys()].filter(isKept), ...Object.keys(browser())]
    function change(key: string, value: string | null) {
      // A missing key counts as null, so removing what is not there sends nothing. The map changes
      // at once, without waiting for the write.
      if ((values.get(key) ?? null) === value) return
      take(key, value)
      bridge
        .write({ key, value, isBrief })
        .catch((failure: unknown) => console.warn('Unable to keep a value.', failure))
    }
    return {
      get length() {
        return keys().length
      },
      key: (index) => keys()[index] ?? null,
      getItem: (key) => (isKept(key) ? (values.get(key) ?? null) : browser().getItem(key)),
      setItem: (key, value) => (isKept(key) ? change(key, value) : browser().setItem(key, value)),
      removeItem: (key) => (isKept(key) ? change(key, null) : browser().removeItem(key)),
    }
  }

  const local = besides(() => localStorage, isPersonalKey, false)
  const session = besides(() => sessionStorage, isBriefPersonalKey, true)
  keepValuesIn({ local, session })
  // This goes to take and not to change, which would write the news straight back.
  bridge.onChanged(({ key, value }) => take(key, value))
  try {
    for (const [key, value] of Object.entries(await bridge.read())) take(key, value)
    // Older versions left them to the browser.
    for (const [key, value] of Object.entries<string>(localStorage)) {
      if (!isPersonalKey(key)) continue
      if (!values.has(key)) local.setItem(key, value)
      // Straight from the browser: local.removeItem would delete the key from the program instead.
      localStorage.removeItem(key)
    }
  } catch (failure) {
    console.error('Unable to read what this person has left open.', failure)
  }
}
