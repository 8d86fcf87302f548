/*
 * Reads and changes where errors are reported. The stored mode decides whether the administrator's
 * DSN or the environment counts, and record derives the enabled state from it at each call, so it
 * is not stored separately.
 */
import { z } from 'zod'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** A secure address with a public key and the number of a project. */
const DSN = /^https:\/\/[^@/\s]+@[^/\s]+\/\d+$/

/** Where the processes of the deployment send their errors. */
export function errorReportingRoutes({ holding }: Routes, { data }: World) {
  const managers = holding('manage_workspace_apps')
  const { errorReporting } = data

  function record() {
    const { dsn, environment, mode } = errorReporting
    // In "admin" mode a stored DSN is enough; in "environment" mode only the environment flag
    // counts, even if a DSN is stored.
    const enabled = mode === 'admin' ? dsn !== null : mode === 'environment' && environment
    return {
      mode,
      enabled,
      enabled_after_restart: enabled,
      has_admin_dsn: dsn !== null,
      environment_configured: environment,
      restart_required: false,
      refresh_interval_seconds: 5,
    }
  }
  managers.get('/admin/error-reporting', {}, record)
  const body = z.strictObject({
    mode: z.enum(['admin', 'environment']),
    dsn: z.string().nullable().optional(),
  })
  managers.put('/admin/error-reporting', { body }, ({ body: { dsn, mode } }) => {
    if (dsn && !DSN.test(dsn)) throw invalid('dsn', `${dsn} is not a DSN`)
    if (mode === 'admin' && !(dsn ?? errorReporting.dsn)) throw invalid('dsn', 'A DSN is missing')
    // Runs after both checks, so a refused request changes nothing. A dsn left out spreads nothing
    // and keeps the stored one.
    Object.assign(errorReporting, { mode }, dsn !== undefined && { dsn })
    return record()
  })
}
