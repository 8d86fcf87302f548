/*
 * Reads the run with the given id, hands it to onFound and words a failed read. Without an id no
 * reader is passed on.
 */
import { useState } from 'react'
import type { OlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { useResource } from '@renderer/services/reading/useResource'
import { wordLinkFailure } from './wording'

/** The run that an address names. It is opened once, wherever people go from there. */
export function useLinkedRun(
  api: Pick<OlderWorkflowApi, 'getRun'>,
  runId: string | null,
  onFound: (run: WorkflowRun) => void,
) {
  const { data, error, loading } = useResource(
    runId ? (signal: AbortSignal) => api.getRun(runId, signal) : null,
    { key: runId, isFixed: true },
  )
  const [openedId, setOpenedId] = useState<string | null>(null)
  const [dismissed, setDismissed] = useState<Error | null>(null)
  // The id is noted while rendering, so the next render finds it equal and does not report the
  // same run again. A run with another id is reported anew.
  if (data && data.id !== openedId) {
    setOpenedId(data.id)
    onFound(data)
  }
  return {
    run: data,
    isLoading: loading,
    error: error && error !== dismissed ? wordLinkFailure(error) : '',
    clearError: () => setDismissed(error),
  }
}
