import { isRecord } from '@shared/json/records'
import { movedPath } from '@shared/knowledge/treePaths'
import type { ClassificationProjection } from '../classification'

const NODE_CHANGED = 'loomwell:knowledge-node-changed'

/** A folder, document or file that was classified in this window. */
export interface NodeChange {
  path: string
  /** What holds for it now; absent for a folder. */
  projection?: ClassificationProjection
}

/** Tells everything in the window that shows the node. */
export const announceNodeChange = (detail: NodeChange) =>
  void globalThis.window?.dispatchEvent(new CustomEvent(NODE_CHANGED, { detail }))

export function onNodeChange(listener: (change: NodeChange) => void): () => void {
  const listen = (event: Event) => {
    const { detail } = event as CustomEvent<unknown>
    if (isRecord(detail) && typeof detail.path === 'string')
      listener(detail as unknown as NodeChange)
  }
  globalThis.window?.addEventListener(NODE_CHANGED, listen)
  return () => globalThis.window?.removeEventListener(NODE_CHANGED, listen)
}

/** What was moved in this window, in its order. */
const moves: { from: string; to: string }[] = []

export const noteMove = (from: string, to: string) => void moves.push({ from, to })

/** Answers, at any later time, where the node is that is at this path now. */
export function followPath(path: string): () => string {
  const known = moves.length
  return () => moves.slice(known).reduce((at, { from, to }) => movedPath(at, from, to) ?? at, path)
}
