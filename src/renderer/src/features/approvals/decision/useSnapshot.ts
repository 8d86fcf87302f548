import { useCallback, useLayoutEffect, useRef } from 'react'
import type { ChangeProposal } from '../changeProposal'

/** A proposal as a text, which changes with every detail of it. */
export interface Snapshot {
  text: string
  /** Whether the card still shows exactly this. */
  isCurrent(): boolean
}

export function useSnapshot(proposal: ChangeProposal): Snapshot {
  const latest = useRef(proposal)
  useLayoutEffect(() => {
    latest.current = proposal
  })
  const text = JSON.stringify(proposal)
  const isCurrent = useCallback(() => JSON.stringify(latest.current) === text, [text])
  return { text, isCurrent }
}
