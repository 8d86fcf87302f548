import { isRecord } from '@shared/json/records'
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
