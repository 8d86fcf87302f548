/** The dialect's own constructs are links with an address that begins with one of these. */
export const LOOMWELL_WIKI_PREFIX = '#loomwell-wiki:'
export const LOOMWELL_CITATION_PREFIX = '#loomwell-citation:'
export const LOOMWELL_REFERENCE_PREFIX = '#loomwell-reference:'
export const LOOMWELL_IMAGE_PREFIX = 'loomwell-image:'

/** A parenthesis would end the address of a Markdown link. */
export const wikiLinkUrl = (target: string): string =>
  LOOMWELL_WIKI_PREFIX + encodeURIComponent(target).replaceAll('(', '%28').replaceAll(')', '%29')

export const citationUrl = (indexes: readonly number[]): string =>
  LOOMWELL_CITATION_PREFIX + encodeURIComponent(indexes.join(','))

export const referenceUrl = (ids: readonly string[]): string =>
  LOOMWELL_REFERENCE_PREFIX + ids.join(',')

/** The numbers of a citation like `[1, 3]`, each once; 0 and words are none. */
export const parseCitationIndexes = (list: string): number[] => [
  ...new Set(
    list
      .split(',')
      .map((piece) => Number(piece.trim()))
      .filter((index) => Number.isInteger(index) && index > 0),
  ),
]

/** Anything but a web or mail address leads nowhere. */
export const safeHref = (url: string): string => (/^(https?|mailto):/i.test(url) ? url : '#')
