import type { ReasoningEffort } from '@renderer/services/chatStream'

/** From the least to the most. */
export const REASONING_EFFORTS: readonly ReasoningEffort[] = [
  'none',
  'low',
  'medium',
  'high',
  'xhigh',
]

/** How much thought the deployment allows in one conversation; null stands for a new one. */
export interface ReasoningCapability {
  conversationId: string | null
  status: 'pending' | 'resolved' | 'failed'
  allowedEfforts: readonly ReasoningEffort[]
}
