import type { Connection } from './connection'

/**
 * Makes something once for each session of a window, when it is first needed. Whoever comes back finds it as it was:
 *
 *     export const libraryOf = onePerConnection(createLibrary)
 */
export function onePerConnection<Value, Given extends unknown[]>(
  create: (connection: Connection, ...given: Given) => Value,
) {
  const made = new WeakMap<Connection, Value>()
  return (connection: Connection, ...given: Given): Value => {
    const value = made.get(connection) ?? create(connection, ...given)
    made.set(connection, value)
    return value
  }
}

/** The same for each of several things, such as workflows by their ids. */
export function onePerName<Value>(create: (connection: Connection, name: string) => Value) {
  const madeOf = onePerConnection(() => new Map<string, Value>())
  return (connection: Connection, name: string): Value => {
    const made = madeOf(connection)
    const value = made.get(name) ?? create(connection, name)
    made.set(name, value)
    return value
  }
}
