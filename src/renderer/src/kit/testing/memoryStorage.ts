import type { ValueStorage } from '../lib/storedValues'

/** What a browser keeps, in a map that a test can look into and hand to the next page. */
export const memoryStorage = (kept: Map<string, string>): ValueStorage => ({
  get length() {
    return kept.size
  },
  key: (index) => [...kept.keys()][index] ?? null,
  getItem: (key) => kept.get(key) ?? null,
  setItem: (key, value) => void kept.set(key, value),
  removeItem: (key) => void kept.delete(key),
})
