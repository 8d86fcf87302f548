import { useState } from 'react'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useAccessChanges, useAccessChangesState } from './accessChangesContext'
import type { AccessChanges } from './createAccessChanges'

/** Prepares changes of access, and words why one could not be prepared. */
export function useProposal() {
  const changes = useAccessChanges()
  const isPreparing = useAccessChangesState((state) => state.isPreparing)
  const [error, setError] = useState('')
  const [pressed, setPressed] = useState<string | null>(null)

  async function run(prepare: (changes: AccessChanges) => Promise<void>, control: string) {
    setError('')
    setPressed(control)
    try {
      await prepare(changes)
    } catch (failure) {
      setError(formatLoomwellError(failure))
    }
    setPressed(null)
  }

  return {
    isPreparing,
    error,
    setError,
    /** Somebody reads anew what they may do: the next attempt says whether that was enough. */
    clearError: () => setError(''),
    /** The control that waits for the review, by the name given to `propose`. */
    pressed,
    propose: (prepare: (changes: AccessChanges) => Promise<void>, control = '') =>
      void run(prepare, control),
  }
}
