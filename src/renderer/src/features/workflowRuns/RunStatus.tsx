/*
 * Shows the status of a run as a mark with its wording, and puts the status into the class name
 * for styling.
 */
import { Check, CircleAlert, Clock, type LucideIcon, Square } from 'lucide-react'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { plainWords } from '@renderer/kit/lib/plainWords'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import './RunStatus.css'
import { RUN_LABEL } from './runWording'

/**
 * "running" and "waiting_for_human" are absent because they draw their own marks below; a status
 * that is not listed simply has no icon.
 */
const ICONS: Partial<Record<string, LucideIcon>> = {
  queued: Clock,
  needs_attention: CircleAlert,
  succeeded: Check,
  completed_without_result: Check,
  failed: CircleAlert,
  stopped: Square,
}

/** How far a run is, in a word. */
export function RunStatus({ run: { status } }: { run: Pick<WorkflowRun, 'status'> }) {
  const Icon = ICONS[status]
  return (
    <span className={`run-status run-status--${status}`}>
      {Icon && <Icon />}
      {status === 'running' && <Spinner />}
      {status === 'waiting_for_human' && <i />}
      {plainWords(status, RUN_LABEL)}
    </span>
  )
}
