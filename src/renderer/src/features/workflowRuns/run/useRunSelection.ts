import { type RefObject, useEffect, useRef, useState } from 'react'
import type { RunSnapshot } from './createRunLog'
import type { RunView } from './runView'

/**
 * The step that is shown beside the graph. A review opens whenever the run comes to one, and the result once it is
 * there; neither takes the focus.
 */
export function useRunSelection(
  { run }: RunSnapshot,
  { reachedId }: RunView,
  hasReviews: boolean,
  page: RefObject<HTMLElement | null>,
) {
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [seenWait, setSeenWait] = useState('')
  const [isResultSeen, setIsResultSeen] = useState(false)
  const isChosen = useRef(false)

  const { current_node_id: current, final_result, state_generation, status } = run
  const isWaiting = hasReviews && status === 'waiting_for_human' && Boolean(current)
  const wait = isWaiting ? `${state_generation} ${current}` : ''
  if (wait !== seenWait) {
    setSeenWait(wait)
    if (wait) setSelectedId(current ?? null)
  }
  if (!isResultSeen && status === 'succeeded' && final_result && reachedId) {
    setIsResultSeen(true)
    setSelectedId(selectedId ?? reachedId)
  }

  useEffect(() => {
    if (isChosen.current) page.current?.querySelector<HTMLElement>('.workflow-side')?.focus()
    isChosen.current = false
  }, [selectedId, page])

  return {
    selectedId,
    select(id: string) {
      isChosen.current = true
      setSelectedId(id)
    },
    /** Leads back to the card. */
    close() {
      const card = `[data-id="${CSS.escape(selectedId ?? '')}"] button`
      page.current?.querySelector<HTMLElement>(card)?.focus()
      setSelectedId(null)
    },
  }
}
