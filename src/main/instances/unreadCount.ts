/*
 * Asks the deployment for its unread notifications and stores the number of returned items in the
 * instance's roster entry. A probe can run at once or after a short pause. The context's signal
 * ends both ways: it cancels a waiting timer, and an answer whose signal has aborted meanwhile is
 * dropped.
 */
import { latest } from '@shared/async/latest'
import { isRecord } from '@shared/json/records'
import { httpJson } from '../loomwellClient/transport'
import type { InstanceContext } from './context'
import type { WorkflowProtocol } from './workflowProtocol'

const UNREAD_PROBE_DEBOUNCE_MS = 250

/**
 * Keeps an instance's number of unread notifications. It is always the deployment's own count: a
 * fresh event subscription repeats notifications that were read long ago.
 */
export interface UnreadCount {
  probe(): Promise<void>
  /** Probes once the present burst of events is over. */
  probeSoon(): void
}

export function createUnreadCount(
  context: InstanceContext,
  deps: { accessToken: () => string | null; workflowProtocol: () => Promise<WorkflowProtocol> },
): UnreadCount {
  const { instanceId, roster, clock } = context
  const attempt = latest()
  let cancelProbe: (() => void) | null = null
  context.signal.addEventListener('abort', () => cancelProbe?.(), { once: true })

  async function probe() {
    if (context.signal.aborted || !deps.accessToken()) return
    const signal = attempt(context.signal)
    const protocol = await deps.workflowProtocol()
    // Read again, because the session may have ended or its token changed while the protocol was
    // awaited.
    const accessToken = deps.accessToken()
    const instance = roster.find(instanceId)
    if (signal.aborted || !accessToken || !instance) return
    try {
      const path = `/notifications?status=unread${protocol === 3 ? '&protocol=3' : ''}`
      const answer = await httpJson(instance.baseUrl, 'GET', path, { accessToken, clock })
      if (signal.aborted) return
      // Three items store 3; an answer without an item list stores 0. A failed request keeps the
      // previous number.
      const items = isRecord(answer) && Array.isArray(answer.items) ? answer.items : []
      context.updateEntry({ unread: items.length })
    } catch (error) {
      if (!signal.aborted) console.warn(`${context.tag} Unread probe failed:`, error)
    }
  }

  return {
    probe,
    probeSoon() {
      if (context.signal.aborted) return
      // Each call restarts the wait: calls at 0, 100 and 200 ms lead to one probe at 450 ms.
      cancelProbe?.()
      cancelProbe = clock.after(UNREAD_PROBE_DEBOUNCE_MS, () => void probe())
    },
  }
}
