import { useEffect } from 'react'
import { type Checked, having, listOf, number, text } from '@shared/json/checks'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { type ChangePlace, createIntentKeys } from '@renderer/services/saving/intentKeys'
import { useConnection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'

type SeenRun = Pick<WorkflowRun, 'accepted_at' | 'source_kind' | 'workflow_id'>

/** How people start workflows: each start counts once although no answer came, also after a restart. */
interface RunStarts {
  send<T>(workflowId: string, intent: string, write: (key: string) => Promise<T>): Promise<T>
  /** If this can be the run whose answer was lost, whoever starts its workflow now wants another one. */
  see(run: SeenRun): Promise<void>
}

/** The clocks of a deployment and of its people may differ by so much. */
const CLOCK_TOLERANCE_MS = 60_000

/** A start of which nobody knows whether it has arrived. */
const isStart = having({ workflowId: text, intent: text, key: text, atMs: number })

interface StartPlace extends ChangePlace {
  /** When the last start was sent for the first time. */
  atMs: number
}

export const runStartsOf = onePerConnection((connection): RunStarts => {
  const { clock } = connection
  const kept = keptValuesOf(connection, 'run-starts', listOf(isStart))
  const places = new Map<string, StartPlace>()
  const restored = kept.read('all').then((left) => {
    for (const { workflowId, atMs, ...unsettled } of left.flat())
      places.set(workflowId, { atMs, unsettled })
  })

  function keep() {
    const starts = [...places].flatMap(
      ([workflowId, { atMs, unsettled }]): Checked<typeof isStart>[] =>
        unsettled ? [{ workflowId, atMs, ...unsettled }] : [],
    )
    kept.keep('all', starts.length > 0 ? starts : null)
  }
  return {
    async send(workflowId, intent, write) {
      await restored
      const place = places.get(workflowId) ?? { atMs: 0 }
      places.set(workflowId, place)
      const earlier = place.unsettled?.key
      try {
        return await createIntentKeys(place).send(intent, (key) => {
          if (key !== earlier) place.atMs = clock.now()
          keep()
          return write(key)
        })
      } finally {
        keep()
      }
    },
    async see({ accepted_at, source_kind, workflow_id }) {
      await restored
      const place = places.get(workflow_id)
      if (!place?.unsettled || source_kind !== 'manual') return
      if (Date.parse(accepted_at ?? '') <= place.atMs - CLOCK_TOLERANCE_MS) return
      delete place.unsettled
      keep()
    },
  }
})

/** The person sees these runs. */
export function useSeenRuns(runs: readonly SeenRun[] | undefined): void {
  const connection = useConnection()
  useEffect(() => {
    if (!connection) return
    for (const run of runs ?? []) void runStartsOf(connection).see(run)
  }, [connection, runs])
}
