/** "@Northlight.example, lamps.example" as the deployment keeps it: small letters, each once. */
export const parseDomains = (text: string): string[] => [
  ...new Set(
    text
      .toLowerCase()
      .split(/[\n,]+/)
      .map((domain) => domain.trim().replace(/^@+/, ''))
      .filter(Boolean),
  ),
]

/** What somebody has changed in a list, put on the newest version of it: whatever others did meanwhile stays. */
export function withDomainChanges(
  typed: readonly string[],
  before: readonly string[],
  now: readonly string[],
): string[] {
  const kept = now.filter((domain) => typed.includes(domain) || !before.includes(domain))
  const added = typed.filter((domain) => !before.includes(domain) && !now.includes(domain))
  return [...kept, ...added]
}

export const areSameDomains = (one: readonly string[], other: readonly string[]): boolean =>
  one.toSorted().join() === other.toSorted().join()
