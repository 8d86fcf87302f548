import { createContext, useContext, type Provider } from 'react'

/** A value that components find above them: its provider, and the hook that reads it. */
export function providedValue<Value extends object>(
  name: string,
): [provider: Provider<Value | null>, read: () => Value] {
  const context = createContext<Value | null>(null)
  function useProvidedValue(): Value {
    const value = useContext(context)
    if (!value) throw new Error(`Nothing above this component provides ${name}.`)
    return value
  }
  return [context.Provider, useProvidedValue]
}
