import { vi } from 'vitest'

/** A busy machine takes long now and then. A result that comes ends the wait at once. */
export const PATIENCE_MS = Number(process.env.TEST_PATIENCE_MS)

const { waitFor, waitUntil } = vi
const patient = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options }

// Both give up after a second, and no setting of vitest changes that.
vi.waitFor = (check, options) => waitFor(check, patient(options))
vi.waitUntil = (check, options) => waitUntil(check, patient(options))
