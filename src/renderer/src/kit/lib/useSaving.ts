import { type Clock, systemClock } from '@shared/time/clock'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { createSaving, type SaveOptions, type Saving, type SavingState } from './createSaving'

export interface UsedSaving extends SavingState, Pick<Saving, 'save' | 'setError'> {}

/**
 * Saves one change at a time and words what went wrong. What was begun goes on when the form closes.
 *
 *     const { save, isSaving, error } = useSaving({ failure: 'Could not rename the folder.' })
 *     …
 *     if (await save(() => onRename(name))) onClose()
 *
 * Options of a single `save` come before those of the hook. For changes at a deployment use
 * `useDeploymentSaving`.
 *
 * A form that people can leave and open again takes the same `saving` each time, so that nothing is sent twice.
 */
export function useSaving(
  defaults: SaveOptions = {},
  clock: Clock = systemClock,
  given?: Saving,
): UsedSaving {
  const [saving] = useState(() => given ?? createSaving(clock))
  const state = useStore(saving.store)
  useEffect(() => saving.attend(), [saving])
  return {
    ...state,
    setError: saving.setError,
    save: (write, options) => saving.save(write, { ...defaults, ...options }),
  }
}
