import { isRecord, textOf } from '@shared/json/records'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'

const LEGACY_KEY = 'loomwell.sidebarApplications'
const UPLOADED_AT_KEY = 'loomwell.pinnedApplications.migratedAt.v1'

/**
 * An older version kept the applications on the device. They go to the first deployment that somebody
 * signs in to, all of them or all of them again the next time. Does not fail.
 */
export async function uploadLegacyApplications(
  { runCommand }: Pick<LoomwellTransport, 'runCommand'>,
  values: StoredValues,
  signal: AbortSignal,
): Promise<void> {
  if (values.readText(UPLOADED_AT_KEY)) return
  const stored = values.readJson(LEGACY_KEY)
  const applications = Array.isArray(stored) ? stored.filter(isRecord) : []
  const uploads = applications.flatMap(({ path, title, icon }, position) =>
    typeof path === 'string'
      ? runCommand(
          'loomwell_pinned_apps_upsert',
          {
            documentId: null,
            path,
            title: textOf(title) ?? '',
            icon: textOf(icon) ?? 'layout-dashboard',
            position,
          },
          signal,
        )
      : [],
  )
  const results = await Promise.allSettled(uploads)
  const failures = results.flatMap((result) =>
    result.status === 'rejected' ? [result.reason] : [],
  )
  if (failures.length > 0) {
    const message = '[pinned-apps] backfill: some upserts failed, will retry next session'
    return console.warn(message, failures)
  }
  values.writeText(UPLOADED_AT_KEY, new Date().toISOString())
  values.remove(LEGACY_KEY)
}
