import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { KnowledgeSearch } from '@renderer/services/loomwell/knowledge/search'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'

const CONTENTS_DEBOUNCE_MS = 75
const MAX_CONTENT_RESULTS = 8
const MIN_QUERY_LENGTH = 3

export interface PaletteContents {
  /** The best first. */
  results: KnowledgeSearch['results']
  /**
   * - "idle": the query is too short to be searched for
   * - "unknown": the deployment did not say whether it searched everything
   */
  status: 'idle' | 'loading' | 'unknown' | NonNullable<KnowledgeSearch['searchStatus']>
  /** While loading: what the search before this one found, when it was for the same words or fewer. */
  previous?: KnowledgeSearch['results']
}

interface Answer {
  query: string
  accessRevision: number
  contents: PaletteContents
}

const IDLE: PaletteContents = { results: [], status: 'idle' }
const UNAVAILABLE: PaletteContents = { results: [], status: 'unavailable' }

const toContents = ({ results, searchStatus }: KnowledgeSearch): PaletteContents => ({
  results,
  status: searchStatus ?? 'unknown',
})

/** Searches the text of all documents as soon as the person stops typing for a moment. */
export function usePaletteContents(
  { session, transport, events }: Connection,
  query: string,
  companyWide: boolean,
): PaletteContents {
  const { clock } = usePlatform()
  const { searchKnowledge } = useMemo(() => createKnowledgeClient(transport), [transport])
  const accessRevision = useStore(events.accessChanges.countFor(session))
  const [answer, setAnswer] = useState<Answer | null>(null)
  const isSearched = query.length >= MIN_QUERY_LENGTH

  useEffect(() => {
    if (!isSearched) return
    const life = new AbortController()
    const signal = AbortSignal.any([life.signal, session.signal])
    const options = { limit: MAX_CONTENT_RESULTS, excludeTrash: true, companyWide, signal }
    const cancel = clock.after(CONTENTS_DEBOUNCE_MS, async () => {
      const contents = await searchKnowledge(query, options).then(toContents, () => UNAVAILABLE)
      if (!signal.aborted) setAnswer({ query, accessRevision, contents })
    })
    return () => {
      cancel()
      life.abort()
    }
  }, [accessRevision, clock, companyWide, isSearched, query, searchKnowledge, session])

  if (!isSearched) return IDLE
  const known = answer?.accessRevision === accessRevision ? answer : null
  if (known?.query === query) return known.contents
  const isRelated = known && (query.startsWith(known.query) || known.query.startsWith(query))
  return { results: [], status: 'loading', previous: isRelated ? known.contents.results : [] }
}
