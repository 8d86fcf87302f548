import { parseStructuralConflicts } from '@loomwell/app-html'
import { useMemo } from 'react'
import type { ResolveState } from '../saving/resolveState'
import type { ResolvePanelProps } from './ResolvePanel'
import { StructuralResolvePanel } from './StructuralResolvePanel'
import { TextResolvePanel } from './TextResolvePanel'

/** Asks field by field where a page says which fields they are, and else shows the text. */
export function ResolveConflictPanel({
  tier,
  ...panel
}: ResolvePanelProps & Pick<ResolveState, 'tier'>) {
  const { mergedContent } = panel
  const nodes = useMemo(
    () => (tier === 'structural' ? parseStructuralConflicts(mergedContent) : []),
    [tier, mergedContent],
  )
  return nodes.length > 0 ? (
    <StructuralResolvePanel {...panel} nodes={nodes} />
  ) : (
    <TextResolvePanel {...panel} />
  )
}
