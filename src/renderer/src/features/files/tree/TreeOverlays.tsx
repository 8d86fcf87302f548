import type { RefObject } from 'react'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from './createSpacesTree'
import type { TreeAdditions } from './treeAdditions'
import { TreeMenu } from './TreeMenu'
import type { TreeOverlay } from './treeTarget'

interface TreeOverlaysProps {
  connection: Connection
  tree: SpacesTree
  overlay: TreeOverlay
  anchorRef: RefObject<HTMLElement | null>
  additions: TreeAdditions
  onChange(change: (current: TreeOverlay | null) => TreeOverlay | null): void
  onNewFolder(parentPath: string): void
  onOpenAccess?(path: string, hint: ReaderEntityHint): void
  onMoved(from: string, to: string): void
  onFocusRow(path: string): void
}

/** The menu of a row, and the dialogs that it leads to. */
export function TreeOverlays({
  connection,
  tree,
  overlay,
  anchorRef,
  additions,
  onChange,
  onNewFolder,
  onOpenAccess,
}: TreeOverlaysProps) {
  /** Whoever is done late closes nothing that was opened since. */
  const close = () => onChange((current) => (current === overlay ? null : current))

  if (overlay.kind === 'menu') {
    const { target, isRoot, at } = overlay
    const { path, hint } = target
    return (
      <TreeMenu
        key={`${path} ${at.x} ${at.y}`}
        connection={connection}
        target={target}
        isRoot={isRoot}
        spaceCodes={tree.store.getState().spaces.map(({ code }) => code)}
        canClassify={additions.ClassifyFolderDialog !== undefined}
        at={at}
        anchorRef={anchorRef}
        onChoose={(next) => onChange(() => next)}
        onNewFolder={() => onNewFolder(path)}
        onOpenAccess={onOpenAccess && hint && (() => onOpenAccess(path, hint))}
        onClose={close}
      />
    )
  }
  return null
}
