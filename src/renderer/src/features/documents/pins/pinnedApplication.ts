/** A document that a person keeps on the rail as a page of its own. */
export interface PinnedApplication {
  id: string
  documentId: string | null
  path: string
  title: string
  /** Names an icon of the set for applications. */
  icon: string
  position: number
}
