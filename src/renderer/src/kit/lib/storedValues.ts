import { parseJson } from '@shared/json/records'

/**
 * Values that a page keeps in the browser. Nothing here fails: what cannot be read is absent, and what
 * cannot be written lasts as long as the page.
 */
export interface StoredValues {
  readText(key: string): string | null
  /** Undefined when there is none, or when it is no JSON. Whoever reads checks it. */
  readJson(key: string): unknown
  writeText(key: string, value: string): void
  writeJson(key: string, value: unknown): void
  remove(key: string): void
  removeAll(isMeant: (key: string) => boolean): void
  /** Hears when another page of this browser removes the value. Returns a function that ends this. */
  onRemovedElsewhere(key: string, listener: () => void): () => void
  /** Runs while no other page of this browser does so with the same value, where the browser can tell. */
  withLock<T>(key: string, run: () => Promise<T>): Promise<T>
}

export type ValueStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>

interface PageLocks {
  request<T>(name: string, run: () => Promise<T>): Promise<T>
}

/**
 * A browser may refuse the storage itself, so it is asked for each time. Its pages hear of each other's
 * changes by events of the window.
 */
export function createStoredValues(
  storage: () => ValueStorage,
  page?: EventTarget,
  locks?: PageLocks,
): StoredValues {
  function attempt<T>(run: (values: ValueStorage) => T): T | null {
    try {
      return run(storage())
    } catch {
      return null // Full, blocked, or no browser at all.
    }
  }
  const readText = (key: string) => attempt((values) => values.getItem(key))
  const writeText = (key: string, value: string) =>
    void attempt((values) => values.setItem(key, value))
  return {
    readText,
    readJson: (key) => parseJson(readText(key) ?? ''),
    writeText,
    writeJson: (key, value) => writeText(key, JSON.stringify(value)),
    remove: (key) => void attempt((values) => values.removeItem(key)),
    removeAll: (isMeant) =>
      void attempt((values) => {
        const keys = Array.from({ length: values.length }, (_, index) => values.key(index) ?? '')
        for (const key of keys) if (isMeant(key)) values.removeItem(key)
      }),
    onRemovedElsewhere(key, listener) {
      const onChange = (change: Event & Partial<StorageEvent>) => {
        if (change.key === key && change.newValue === null) listener()
      }
      page?.addEventListener('storage', onChange)
      return () => page?.removeEventListener('storage', onChange)
    },
    withLock: (key, run) => (locks ? locks.request(key, run) : run()),
  }
}

interface ValuePlaces {
  local: ValueStorage
  session: ValueStorage
}
let places: ValuePlaces | null = null

/** For a page that may not leave everything to the browser. */
export function keepValuesIn(others: ValuePlaces): void {
  places = others
}

/** Kept until somebody removes it. */
export const localValues = createStoredValues(
  () => places?.local ?? localStorage,
  globalThis.window,
  // Absent on pages that are not loaded securely.
  globalThis.navigator?.locks,
)
/** Kept as long as the window. */
export const sessionValues = createStoredValues(() => places?.session ?? sessionStorage)
