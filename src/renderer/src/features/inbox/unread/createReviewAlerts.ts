import {
  anything,
  filledText,
  having,
  isNull,
  oneOf,
  text,
  type Checked,
} from '@shared/json/checks'
import type { Clock } from '@shared/time/clock'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import {
  createWorkflowWorkspaceApi,
  type WorkflowProtocol,
} from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import type { ShowSystemNotice } from './systemNotices'
import { workflowReviewAlertTarget, type WorkflowReviewAlertTarget } from './workflowReviewTarget'

const OLDEST_MS = 120_000
/** The deployment's clock may run ahead of this one. */
const MOST_AHEAD_MS = 30_000
const REMEMBERED_ALERTS = 200

const isReviewNotice = having({
  status: oneOf(['active']),
  read_at: isNull,
  created_at: text,
  origin: oneOf(['workflow', 'workflow_result', 'workflow_trigger']),
  origin_ref: having(
    { workflow_run_id: filledText, review_available: oneOf([true]), title: text },
    // These are checked where they become a target.
    { review_node_id: anything, review_wait_seq: anything, state_generation: anything },
  ),
  sender: having({ id: filledText }),
})
type ReviewNotice = Checked<typeof isReviewNotice>

export interface ReviewAlertPorts {
  connection: Pick<Connection, 'session' | 'transport'>
  clock: Clock
  /** Remembers what has been alerted when the page is loaded again. */
  values: StoredValues
  findSystemNotices(): ShowSystemNotice | null
}

/** Tells people who look elsewhere that a workflow waits for them: once for each time that it does. */
export function createReviewAlerts({
  connection: { session, transport },
  clock,
  values,
  findSystemNotices,
}: ReviewAlertPorts) {
  const deployment = new URL(session.apiBase).origin
  const preparing = new Set<string>()

  function isTimely({ created_at }: ReviewNotice): boolean {
    const age = clock.now() - Date.parse(created_at)
    return age >= -MOST_AHEAD_MS && age <= OLDEST_MS
  }

  function targetOf({ sender, origin_ref }: ReviewNotice) {
    const target = {
      runId: origin_ref.workflow_run_id,
      nodeId: origin_ref.review_node_id ?? undefined,
      waitSeq: origin_ref.review_wait_seq ?? undefined,
      noticeGeneration: origin_ref.state_generation ?? undefined,
      ownerId: sender.id,
      deployment,
    }
    return workflowReviewAlertTarget(target, sender.id, deployment)
  }

  /** Whether the run still waits for what the notice is about. */
  async function isWaiting(target: WorkflowReviewAlertTarget, protocol: WorkflowProtocol) {
    const workflows = createWorkflowWorkspaceApi(transport, protocol)
    const review = await workflows.review(target.runId, target, session.signal)
    return review.actionable && review.state_generation === target.noticeGeneration
  }

  /** Takes any notice, and leaves those alone that ask for no review. */
  return async function alertWorkflowReview(
    notice: unknown,
    protocol: WorkflowProtocol,
    /** The person wants to answer. */
    open: (target: WorkflowReviewAlertTarget) => void,
  ): Promise<void> {
    const show = findSystemNotices()
    if (!show || !isReviewNotice(notice) || !isTimely(notice)) return
    if (notice.origin === 'workflow_trigger' && protocol !== 3) return
    const target = targetOf(notice)
    if (!target) return

    const key = `loomwell.workflowReviewAlerts:${deployment}:${target.ownerId}`
    const intent = `${target.runId}:${target.noticeGeneration}`
    const attempt = `${key}:${intent}`
    const alerted = () => {
      const stored = values.readJson(key)
      return Array.isArray(stored) ? stored.filter(text) : []
    }
    if (preparing.has(attempt) || alerted().includes(intent)) return
    preparing.add(attempt)
    try {
      if (!(await isWaiting(target, protocol))) return
      // Another window may have been faster.
      const before = alerted()
      if (before.includes(intent)) return
      values.writeJson(key, [...before, intent].slice(-REMEMBERED_ALERTS))
      show({
        title: `Workflow: ${notice.origin_ref.title}`,
        body: 'Your response is needed. Open Inbox to review and continue.',
        tag: intent,
        onClick: () => session.signal.aborted || open(target),
      })
    } catch {
      // The notice stands in the inbox; nobody is disturbed for one that cannot be verified.
    } finally {
      preparing.delete(attempt)
    }
  }
}
