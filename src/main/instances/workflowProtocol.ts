import { isRecord } from '@shared/json/records'
import { backoff, type BackoffRule } from '@shared/time/backoff'
import { sleep } from '@shared/time/clock'
import { httpJson, LoomwellClientError } from '../loomwellClient/transport'
import type { InstanceContext } from './context'

export type WorkflowProtocol = 2 | 3

const workflowProtocolFromCapabilities = (value: unknown): WorkflowProtocol =>
  isRecord(value) && value.workflowTriggersV3 === true ? 3 : 2

/** Nobody waits for these answers, so a slow deployment gets the time that it needs. */
const PATIENT_LIMIT_MS = 60_000
const WAITS: BackoffRule = { baseMs: 1000, maxExponent: 6, ceilingMs: 60_000, jitter: 0.2 }

/**
 * Asks the deployment which workflow protocol it speaks. Until it has answered, it counts as one of the older: every
 * deployment speaks that. `onNewer` runs when it turns out later that it speaks the newer one.
 */
export function createWorkflowProtocol(
  context: InstanceContext,
  onNewer: () => void,
): () => Promise<WorkflowProtocol> {
  const { clock, signal } = context
  let known: Promise<WorkflowProtocol> | null = null

  async function read(timeoutMs?: number): Promise<WorkflowProtocol> {
    const baseUrl = context.roster.find(context.instanceId)?.baseUrl ?? ''
    const options = { clock, ...(timeoutMs && { timeoutMs }) }
    return workflowProtocolFromCapabilities(
      await httpJson(baseUrl, 'GET', '/deployment/capabilities', options),
    )
  }

  async function ask(): Promise<WorkflowProtocol> {
    try {
      return await read()
    } catch (failure) {
      if (isRefused(failure)) known = null
      else void askAgain().catch(() => undefined) // The session has ended.
      return 2
    }
  }

  async function askAgain() {
    for (let attempt = 0; ; attempt += 1) {
      await sleep(clock, backoff(attempt, WAITS), signal)
      try {
        const protocol = await read(PATIENT_LIMIT_MS)
        signal.throwIfAborted()
        known = Promise.resolve(protocol)
        if (protocol === 3) onNewer()
        return
      } catch (failure) {
        signal.throwIfAborted()
        if (!isRefused(failure)) continue
        known = null
        return
      }
    }
  }
  return () => (known ??= ask())
}

/** An older deployment does not know the question. The next connection asks again: it may be a newer one by then. */
const isRefused = (failure: unknown) =>
  failure instanceof LoomwellClientError && Math.floor((failure.status ?? 0) / 100) === 4
