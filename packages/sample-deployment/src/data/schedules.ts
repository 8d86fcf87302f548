/*
 * Describes a stored schedule, whether one-shot or recurring, and derives the type of its status
 * from the exported list, so values and type cannot drift apart.
 */
import type { Recurrence } from './recurrence.ts'

export const SCHEDULE_STATUSES = ['scheduled', 'active', 'completed', 'cancelled'] as const

export interface Schedule {
  id: string
  user_id: string
  title: string
  prompt: string
  kind: 'one_shot' | 'recurring'
  recurrence: Recurrence | null
  timezone: string
  status: (typeof SCHEDULE_STATUSES)[number]
  next_run: string | null
  last_run_at: string | null
  /** Where its runs post. */
  conversation_id: string | null
  created_at: string
  updated_at: string
}
