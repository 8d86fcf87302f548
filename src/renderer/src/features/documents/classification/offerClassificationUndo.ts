import { toast } from '@renderer/kit/toasts/toastStore'
import {
  type ClassificationClient,
  createClassificationClient,
} from '@renderer/services/loomwell/classification'
import { followPath } from '@renderer/services/loomwell/knowledge/nodeChanges'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'

const LONGEST_MS = 60_000
const OUTCOME_MS = 4000

interface UndoableChange {
  path: string
  message: string
  /** What the toast says once the change is undone. */
  undoneMessage: string
  operationId?: string | null
  /** An ISO 8601 time. */
  undoExpiresAt?: string | null
}

/** How long a change can be undone, as long as anybody wants to; 0 when it cannot. */
function undoDuration(undoExpiresAt: string | null | undefined, now: number): number {
  const left = Date.parse(undoExpiresAt ?? '') - now
  return left > 0 ? Math.min(left, LONGEST_MS) : 0
}

/** Says what was changed, with a way back for a while. It outlives the control that was used. */
export function offerClassificationUndo(
  { transport, clock, session }: Connection,
  { path, message, undoneMessage, operationId, undoExpiresAt }: UndoableChange,
  /** Gets the path at which the node is by then. */
  onUndone: (path: string, client: ClassificationClient) => Promise<void> | void,
) {
  const duration = undoDuration(undoExpiresAt, clock.now())
  if (!operationId || duration === 0) return
  const client = createClassificationClient(transport)
  const currentPath = followPath(path)

  async function undo(id: string) {
    let outcome = undoneMessage
    const at = currentPath()
    try {
      await client.undoKnowledgeClassification(at, id)
      await onUndone(at, client)
    } catch (failure) {
      outcome = formatLoomwellError(failure)
    }
    toast.update(notice, { message: outcome, action: undefined, duration: OUTCOME_MS })
  }
  const action = { label: 'Undo', onClick: () => void undo(operationId) }
  const notice = toast.success(message, { duration, action })
  // The next person at this window can undo nothing here.
  session.signal.addEventListener('abort', () => toast.dismiss(notice), { once: true })
}
