/** Well-known applications have these keys, whether they are installed or not. */
export const CATALOGUE_KEYS: readonly string[] = [
  'notion',
  'jira',
  'linear',
  'github',
  'exa',
  'pexels',
  'replicate',
]

const LONGEST = 64
const LAST_SUFFIX = 999

/** "Ünïcode, 2nd" as a key: `unicode_2nd`. */
function deriveAppKey(label: string): string {
  const words = label
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_+|_+$/g, '')
  return words.slice(0, LONGEST).replace(/_+$/, '') || 'app'
}

/** Capital letters make no other key. */
export const isTaken = (key: string, keys: readonly string[]): boolean =>
  keys.some((each) => each.toLowerCase() === key.toLowerCase())

/** A key for the label that no other application has; null when there is none left. */
export function uniqueAppKey(label: string, taken: readonly string[]): string | null {
  const base = deriveAppKey(label)
  if (!isTaken(base, taken)) return base
  for (let suffix = 2; suffix <= LAST_SUFFIX; suffix += 1) {
    const key = `${base.slice(0, 60)}_${suffix}`
    if (!isTaken(key, taken)) return key
  }
  return null
}
