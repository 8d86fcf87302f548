/** A document that people can go back to. */
export interface ReaderHistoryEntry {
  path: string
  title: string | null
  /** The link that led there, with the heading that it named. */
  target: string | null
  companyWide?: true
  citationConversationId?: string
}

const MAX_ENTRIES = 25

/** Adds what is left behind; pressing a link twice leaves one entry, so that going back takes one press. */
export const appendReaderHistoryEntry = (
  trail: readonly ReaderHistoryEntry[],
  entry: ReaderHistoryEntry,
): readonly ReaderHistoryEntry[] =>
  trail.at(-1)?.path === entry.path ? trail : [...trail, entry].slice(-MAX_ENTRIES)
