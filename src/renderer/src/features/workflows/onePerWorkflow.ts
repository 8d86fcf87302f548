import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'

/** Keeps one value for each workflow, as long as the person is signed in: it outlasts the page. */
export function onePerWorkflow<Value>(
  create: (connection: Connection, workflowId: string) => Value,
) {
  const valuesOf = onePerConnection(() => new Map<string, Value>())
  return (connection: Connection, workflowId: string): Value => {
    const values = valuesOf(connection)
    const value = values.get(workflowId) ?? create(connection, workflowId)
    values.set(workflowId, value)
    return value
  }
}
