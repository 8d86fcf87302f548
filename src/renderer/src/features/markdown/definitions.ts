interface LinkDefinition {
  href: string
  title: string
}

/** What the whole text defines: links by their label, footnotes by theirs. */
export interface Definitions {
  readonly links: Record<string, LinkDefinition>
  readonly notes: Record<string, number>
}

export const NO_DEFINITIONS: Definitions = { links: {}, notes: {} }

export const newDefinitions = (): Definitions => ({ links: {}, notes: {} })

const hasAny = (record: object): boolean => Object.keys(record).length > 0

/** The first definition of a label holds. */
export const mergeDefinitions = (first: Definitions, second: Definitions): Definitions =>
  hasAny(second.links) || hasAny(second.notes)
    ? {
        links: { ...second.links, ...first.links },
        notes: { ...second.notes, ...first.notes },
      }
    : first

const isSameLink = (label: string, a: Definitions, b: Definitions): boolean =>
  a.links[label]?.href === b.links[label]?.href && a.links[label]?.title === b.links[label]?.title

const hasSameLabels = (a: object, b: object): boolean => {
  const labels = Object.keys(a)
  return labels.length === Object.keys(b).length && labels.every((label) => label in b)
}

export const areSameDefinitions = (a: Definitions, b: Definitions): boolean =>
  a === b ||
  (hasSameLabels(a.links, b.links) &&
    hasSameLabels(a.notes, b.notes) &&
    Object.keys(a.links).every((label) => isSameLink(label, a, b)))

/** Whether a block that asked for these labels looks the same with either definitions. */
export const definesTheSame = (asked: Set<string>, a: Definitions, b: Definitions): boolean =>
  a === b ||
  [...asked].every((label) =>
    label.startsWith('^')
      ? label.slice(1) in a.notes === label.slice(1) in b.notes
      : isSameLink(label, a, b),
  )
