import type { ReasoningEffort } from '@renderer/services/chatStream'

/** From the least to the most. */
export const REASONING_EFFORTS: readonly ReasoningEffort[] = [
  'none',
  'low',
  'medium',
  'high',
  'xhigh',
]

/** What remains of a choice that is not allowed: "high" where it can be had, else the most there is. */
export const admittedEffort = (
  effort: ReasoningEffort,
  allowed: readonly ReasoningEffort[],
): ReasoningEffort => {
  if (allowed.includes(effort)) return effort
  return allowed.includes('high') ? 'high' : (allowed.at(-1) ?? effort)
}
