import type { Connection } from '@renderer/services/session/connection'

/** Keeps one value for each workflow, as long as the person is signed in: it outlasts the page. */
export function onePerWorkflow<Value>(
  create: (connection: Connection, workflowId: string) => Value,
) {
  const values = new WeakMap<Connection, Map<string, Value>>()
  return (connection: Connection, workflowId: string): Value => {
    const ofConnection = values.get(connection) ?? new Map<string, Value>()
    values.set(connection, ofConnection)
    const value = ofConnection.get(workflowId) ?? create(connection, workflowId)
    ofConnection.set(workflowId, value)
    return value
  }
}
