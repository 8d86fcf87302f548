import type { ActiveSessionIdentity } from '../bridge'
import { isRecord, textOf } from '../json/records'

/** The user record of a deployment as sessions keep it; null when it names no user. */
export function normalizeActiveSessionUser(user: unknown): ActiveSessionIdentity | null {
  if (!isRecord(user)) return null
  const { id, email, is_active, chat_suggestions_enabled } = user
  if (typeof id !== 'string' || typeof email !== 'string') return null
  const effectiveTimezone = textOf(user.effective_timezone)
  return {
    id,
    email,
    full_name: textOf(user.full_name) ?? null,
    role: textOf(user.role) ?? 'member',
    is_active: typeof is_active === 'boolean' ? is_active : true,
    created_at: textOf(user.created_at) ?? '',
    timezone: textOf(user.timezone) ?? null,
    ...(effectiveTimezone !== undefined && { effective_timezone: effectiveTimezone }),
    chat_suggestions_enabled:
      typeof chat_suggestions_enabled === 'boolean' ? chat_suggestions_enabled : true,
  }
}
