import { useMemo } from 'react'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { useMessageDraft } from '@renderer/services/drafts/useMessageDraft'
import type { AgentRuns } from './agentRunsState'

/** What somebody writes to a run that is at work, in one of their drafts. */
export function useSteering(
  draft: string,
  run: AgentRun,
  runs: AgentRuns,
  events: readonly AgentRunEvent[],
) {
  const requests = useMemo(() => {
    // Each run has some as soon as its log is read.
    if (events.length === 0) return null
    return events.flatMap(({ id, kind, data }) =>
      kind === 'steering' ? { id, text: data.message } : [],
    )
  }, [events])
  const { text, write, send } = useMessageDraft(draft, {
    conversation: run.id,
    requests,
    onArrived: runs.clearError,
  })
  return { text, write, send: () => send((message, key) => runs.steer(run.id, message, key)) }
}

export type Steering = ReturnType<typeof useSteering>
