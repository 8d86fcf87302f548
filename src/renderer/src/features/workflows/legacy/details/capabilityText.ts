/*
 * Turns one capability entry of an agent into a line such as "Max Web Searches: 0", wording the
 * key and the value separately. Integration families bring their own names and level texts; other
 * keys use the older grant names or the key itself with its words capitalized.
 */
import {
  INTEGRATION_FAMILIES,
  integrationLevelLabel,
} from '@renderer/services/loomwell/workflows/integrationFamilies'

/** What older workflows allow for a whole provider. */
const OLDER_GRANTS: Readonly<Record<string, string>> = {
  google: 'Gmail (older grant)',
  microsoft: 'Outlook mail (older grant)',
}

const familyOf = (key: string) => INTEGRATION_FAMILIES.find((family) => family.key === key)

/** "web_search" is Web Search. */
const capabilityLabel = (key: string): string =>
  familyOf(key)?.name ??
  OLDER_GRANTS[key] ??
  key.replaceAll('_', ' ').replace(/\b\p{L}/gu, (letter) => letter.toUpperCase())

function capabilityValue(key: string, value: unknown): string {
  // Only keys of a known family try the level text. Without one the value is worded by its type,
  // so 0 and false still get a text, while NaN or an array reads "Unknown".
  const level = familyOf(key) && integrationLevelLabel(value)
  if (level) return level
  if (typeof value === 'boolean') return value ? 'Allowed' : 'Off'
  if (typeof value === 'number' && Number.isFinite(value)) return String(value)
  return typeof value === 'string' ? value.replaceAll('_', ' ') : 'Unknown'
}

/** One line of what an agent may use. */
export const capabilityText = (key: string, value: unknown): string =>
  `${capabilityLabel(key)}: ${capabilityValue(key, value)}`
