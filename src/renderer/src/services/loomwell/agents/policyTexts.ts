import { isRecord } from '@shared/json/records'

/**
 * How pages word which model an agent uses, how hard it thinks and what it may do. They word it differently: a
 * form names what it offers, a comparison has to show every difference.
 */

type Policy =
  | {
      readonly mode: string
      readonly provider?: string | null
      readonly model?: string | null
      readonly level?: string | null
    }
  | null
  | undefined

const isPinned = (policy: Policy): policy is NonNullable<Policy> => policy?.mode === 'pinned'

const joined = (...parts: readonly (string | null | undefined)[]) =>
  parts.filter(Boolean).join(' · ') || null

const blanks = (text: string) => text.replaceAll('_', ' ')
/** Names of levels have one at most. */
export const firstBlank = (text: string): string => text.replace('_', ' ')

/** In a form: "Default model". */
export const modelLabel = (policy: Policy): string =>
  isPinned(policy) ? `${policy.provider} · ${policy.model}` : 'Default model'

/** In a form: "Inherited". */
export const thinkingLabel = (policy: Policy): string =>
  isPinned(policy) ? firstBlank(policy.level ?? '') : 'Inherited'

/** Among the details of an agent: "Inherit default". */
export const policyDetail = (policy: Policy): string =>
  (isPinned(policy) && joined(policy.provider, policy.model, policy.level)) || 'Inherit default'

/** Beside what it was before; null when there is nothing to say. */
export function policyChange(policy: unknown): string | null {
  if (!isRecord(policy)) return null
  const { mode, provider, model, level } = policy
  const part = (value: unknown) => (typeof value === 'string' ? value : null)
  if (mode === 'pinned') return joined(part(provider), part(model), part(level))
  if (mode === 'inherit_default') return 'Inherit default'
  return mode === 'inherit' ? 'Inherit' : (part(mode) ?? '')
}

/** Beside what it was before: every entry that is on, with its value: "loomwell: read_only, web search". */
export function capabilitiesChange(capabilities: object | null | undefined): string | null {
  if (!capabilities) return null
  const entries = Object.entries(capabilities)
    .filter(([, value]) => value !== 'off' && value !== false)
    .map(([name, value]) => (value === true ? blanks(name) : `${blanks(name)}: ${value}`))
  return entries.join(', ') || 'None'
}

const DETAIL_LABELS: Readonly<Record<string, string>> = {
  loomwell: 'Loomwell',
  history: 'Conversation history',
  web_search: 'Web search',
  external_image_search: 'External image search',
  google: 'Google',
  microsoft: 'Microsoft',
  pdf: 'PDF extraction',
  notifications: 'Notifications',
  schedules: 'Schedules',
  analysis: 'Analysis',
}

/** Among the details of an agent: "Loomwell: read only, Web search". Numbers are left out. */
export function capabilitiesDetail(capabilities: object | null | undefined): string {
  if (!capabilities) return 'Not set'
  const entries = Object.entries(capabilities).flatMap(([name, value]) => {
    const label = DETAIL_LABELS[name] ?? blanks(name)
    if (value === true) return [label]
    return typeof value === 'string' && value !== 'off' ? [`${label}: ${blanks(value)}`] : []
  })
  return entries.join(', ') || 'None'
}
