import { useState } from 'react'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useAccessChanges, useAccessChangesState } from './accessChangesContext'
import type { AccessChanges } from './createAccessChanges'

/** Prepares changes of access, and words why one could not be prepared. */
export function useProposal() {
  const changes = useAccessChanges()
  const isPreparing = useAccessChangesState((state) => state.isPreparing)
  const [error, setError] = useState('')

  async function run(prepare: (changes: AccessChanges) => Promise<void>) {
    setError('')
    try {
      await prepare(changes)
    } catch (failure) {
      setError(formatLoomwellError(failure))
    }
  }

  return {
    isPreparing,
    error,
    setError,
    propose: (prepare: (changes: AccessChanges) => Promise<void>) => void run(prepare),
  }
}
