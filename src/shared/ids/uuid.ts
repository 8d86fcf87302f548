const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

/** Whether a text has the form of a UUID, of any version and in either letter case. */
export const isUuid = (value: unknown): value is string =>
  typeof value === 'string' && UUID.test(value)
