import { useEffect, useState } from 'react'
import {
  type ClassificationPreflight,
  createClassificationClient,
} from '@renderer/services/loomwell/classification'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'

const SAMPLE_LIMIT = 5

/** What the item holds, or how far the question has come. */
export type Preflight = 'running' | { failure: unknown } | ClassificationPreflight

/** Asks what an item holds before it goes anywhere. While the deployment is away, it goes on asking. */
export function usePreflight({ transport, clock }: Connection, path: string): Preflight {
  const [preflight, setPreflight] = useState<Preflight>('running')
  useEffect(() => {
    const life = new AbortController()
    const { preflightKnowledgeClassification } = createClassificationClient(transport)
    const ask = () =>
      preflightKnowledgeClassification(path, SAMPLE_LIMIT).catch((failure: unknown) => {
        if (!life.signal.aborted) setPreflight({ failure })
        throw failure
      })
    readUntilAnswered(ask, life.signal, clock).then(setPreflight, () => undefined)
    return () => life.abort()
  }, [transport, clock, path])
  return preflight
}
