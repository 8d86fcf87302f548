const OPERATION_ID = /^[0-9a-f]{64}$/

/** The name that a deployment gives one search of an agent: 64 lower-case hexadecimal digits. */
export const isOperationId = (value: unknown): value is string =>
  typeof value === 'string' && OPERATION_ID.test(value)
