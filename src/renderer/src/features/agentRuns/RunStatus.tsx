/*
 * Shows a status as an icon beside its word, and on request as a live region that screen readers
 * announce.
 */
import { Check, CircleAlert, Clock, Minus, ShieldAlert } from 'lucide-react'
import { Spinner } from '@renderer/kit/controls/Spinner'
import type {
  AgentRun,
  RunStatus as Status,
} from '@renderer/services/loomwell/agentRuns/runRecords'

/**
 * Typed as a full Record, so a status added to the type fails to compile until it has an icon
 * here.
 */
const ICONS: Readonly<Record<Status, typeof Check | typeof Spinner>> = {
  queued: Clock,
  running: Spinner,
  waiting_for_approval: ShieldAlert,
  succeeded: Check,
  failed: CircleAlert,
  cancelled: CircleAlert,
  stopped: CircleAlert,
  timed_out: CircleAlert,
}

type RunStatusProps = Pick<AgentRun, 'status'> & {
  isCleared?: boolean
  /** Says so when it changes. */
  isAnnounced?: boolean
}

export function RunStatus({ status, isCleared = false, isAnnounced = false }: RunStatusProps) {
  // Being cleared overrides both icon and word, yet the class name still carries the real status.
  const Icon = isCleared ? Minus : ICONS[status]
  return (
    <span className={`run-status run-status--${status}`} role={isAnnounced ? 'status' : undefined}>
      <Icon aria-hidden="true" />
      {isCleared ? 'cleared' : status.replaceAll('_', ' ')}
    </span>
  )
}
