/*
 * Builds up one step's thread from pages that overlap, leave gaps or arrive out of turn. Both load
 * methods merge their page into the same closure variable and move olderBefore, the point from
 * which loadOlder reads on. They look at that variable again after their read, because the other
 * may have changed it meanwhile.
 */
import { orSameAsBefore } from '@renderer/kit/lib/sameContent'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { WorkflowNodeAttempt } from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'

export interface NodeThread {
  /** Each once, the newest last. */
  attempts: readonly WorkflowNodeAttempt[]
  /** Attempts before this one are missing; null when none are. */
  olderBefore: number | null
}

type Api = Pick<WorkflowWorkspaceApi, 'nodeThread'>

/**
 * An attempt without a number counts as 0 and so sorts first.
 */
const numberOf = ({ attempt_number }: WorkflowNodeAttempt) => attempt_number ?? 0

/** Later ones win. */
function merge(...lists: (readonly WorkflowNodeAttempt[])[]): WorkflowNodeAttempt[] {
  const byId = new Map<unknown, WorkflowNodeAttempt>()
  for (const attempt of lists.flat()) {
    const key = attempt.id ?? numberOf(attempt)
    const before = byId.get(key)
    // Compared with the earlier object so that an unchanged attempt need not become a new one for
    // the view's memo.
    byId.set(key, before ? orSameAsBefore(attempt, before) : attempt)
  }
  return [...byId.values()].toSorted((a, b) => numberOf(a) - numberOf(b))
}

/** What an agent did at its step, attempt by attempt. Whatever was seen once stays. */
export function createNodeThread(api: Api, runId: string, nodeId: string) {
  let thread: NodeThread | null = null

  async function read(before: number | undefined, signal?: AbortSignal) {
    const page = await api.nodeThread(runId, nodeId, before, signal)
    // Checked before merging, so that attempts of another run or step never enter the thread.
    if (page.workflow_run_id === runId && page.node_id === nodeId) return page
    throw new InvalidAnswerError(
      'The node thread does not match this execution. Refresh to reconnect.',
    )
  }

  return {
    async loadNewest(signal: AbortSignal): Promise<NodeThread> {
      const page = await read(undefined, signal)
      // An aborted read must leave the thread unchanged.
      signal.throwIfAborted()
      const [first] = page.attempts.map(numberOf).toSorted((a, b) => a - b)
      const last = thread?.attempts.at(-1)
      // With 29 known, a page from 36 leaves a gap, as 36 > 30; a page from 30 does not. An empty
      // page or a first read has none.
      const hasGap = last && first !== undefined && first > numberOf(last) + 1
      // A gap moves olderBefore up to the page's start, and reading on from there passes the known
      // attempts again, which merge absorbs.
      thread = {
        attempts: merge(thread?.attempts ?? [], page.attempts),
        olderBefore: hasGap ? first : thread ? thread.olderBefore : page.next_before_attempt,
      }
      return thread
    },

    async loadOlder(signal?: AbortSignal): Promise<NodeThread | null> {
      const before = thread?.olderBefore
      // Nothing is requested before the first loadNewest or once olderBefore is null.
      if (!thread || !before) return thread
      const page = await read(before, signal)
      const { attempts, olderBefore } = thread
      // Known attempts come last and win over the page. If this read began at 14 and olderBefore
      // has since become 36, the 36 stays, or 30 to 35 would be skipped.
      thread = {
        attempts: merge(page.attempts, attempts),
        // What has come meanwhile may have left a gap of its own.
        olderBefore: olderBefore === before ? page.next_before_attempt : olderBefore,
      }
      return thread
    },
  }
}
