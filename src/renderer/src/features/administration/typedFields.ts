import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { onePerPage } from '@renderer/kit/settings/onePerPage'

/**
 * Keeps what somebody has typed in a form and not saved while they look at another section. Call it once for each
 * form. Secrets stay in the form itself, and go with it.
 */
export function typedFields<Fields extends object>() {
  const useFields = onePerPage(() => createStore<Partial<Fields>>()(() => ({})))
  return function useTypedFields() {
    const fields = useFields()
    const setTyped = (next: Partial<Fields> | ((typed: Partial<Fields>) => Partial<Fields>)) =>
      fields.setState(next, true)
    return [useStore(fields), setTyped] as const
  }
}
