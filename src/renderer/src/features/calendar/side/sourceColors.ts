const SLOTS = 8

/** How the events of a calendar are coloured: a value for CSS. */
export type ColorOf = (sourceId: string) => string

/** Calendars keep their colours as long as none comes or goes. */
export function sourceColors(sourceIds: Iterable<string>): ColorOf {
  const sorted = [...new Set(sourceIds)].sort()
  const slots = new Map(sorted.map((id, index) => [id, index % SLOTS]))
  return (id) => `var(--calendar-${slots.get(id) ?? hashOf(id) % SLOTS})`
}

/** FNV-1a, by whole characters. */
function hashOf(text: string): number {
  let hash = 0x811c9dc5
  for (const character of text) {
    hash = Math.imul(hash ^ character.charCodeAt(0), 0x01000193) >>> 0
  }
  return hash
}
