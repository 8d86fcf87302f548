import { createContext, useContext } from 'react'

/** Stands for a page of settings as long as it is open. */
export const SettingsPageContext = createContext<object>({})

/**
 * Keeps something as long as a page of settings is open, whichever section it shows: what was typed in one of
 * them is still there when people come back.
 *
 *     const useAccountForm = onePerPage(() => createStore<AccountForm>()(() => EMPTY))
 */
export function onePerPage<Value, Given extends unknown[]>(create: (...given: Given) => Value) {
  const made = new WeakMap<object, Value>()
  return function useOnePerPage(...given: Given): Value {
    const page = useContext(SettingsPageContext)
    const value = made.get(page) ?? create(...given)
    made.set(page, value)
    return value
  }
}
