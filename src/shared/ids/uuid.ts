const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i
const RFC_4122_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i

/** Whether a text has the form of a UUID, of any version and in either letter case. */
export const isUuid = (value: unknown): value is string =>
  typeof value === 'string' && UUID.test(value)

/** As `isUuid`, but only versions 1 to 5: neither the nil UUID nor the newer versions. */
export const isRfc4122Uuid = (value: unknown): value is string =>
  typeof value === 'string' && RFC_4122_UUID.test(value)
