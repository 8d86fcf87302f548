import { createHistoryClient } from '@renderer/services/loomwell/history/historyClient'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'

/** Whoever was away for longer is asked. */
const MOST_VERSIONS = 20

/** What a document was between a revision and now, the newest first. */
export type FormerTexts = (path: string, revision: string) => AsyncIterable<string>

export function formerTextsOf(transport: LoomwellTransport): FormerTexts {
  const history = createHistoryClient(transport)
  return async function* formerTexts(path, revision) {
    const events = await history.fetchDocumentHistory(path)
    const versions = events.flatMap(({ snapshotSeq }) => snapshotSeq ?? [])
    for (const seq of versions.slice(-MOST_VERSIONS).toReversed()) {
      const { preservedRevision, contents } = await history.fetchDocumentVersion(path, seq)
      if (preservedRevision === revision) return
      yield contents
    }
  }
}
