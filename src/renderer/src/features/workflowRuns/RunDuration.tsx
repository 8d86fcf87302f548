import { useClock } from '@renderer/kit/controls/useClock'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { runDuration } from './runWording'

/** How long a run takes. Only this text is drawn again every second. */
export const RunDuration = ({ run }: { run: WorkflowRun }) =>
  runDuration(run, useClock(Boolean(run.started_at) && !run.terminal_at))
