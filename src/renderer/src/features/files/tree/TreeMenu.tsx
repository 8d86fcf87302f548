/*
 * Builds the menu of a tree row from its path and kind, and reports what was chosen without
 * carrying it out. Rows in the trash get their own entries, the first of which depends on a lookup
 * sent when the menu opens. Roots offer only a new folder, and other rows offer moving, copying,
 * trashing and whatever else fits them. New folder and access have callbacks of their own; the
 * other choices go through onChoose as the next overlay.
 */
import {
  Copy,
  FolderInput,
  FolderPlus,
  Lock,
  type LucideIcon,
  RotateCcw,
  Trash2,
} from 'lucide-react'
import { type RefObject, useEffect, useState } from 'react'
import {
  isTrashPath,
  loomwellPathRootOf,
  SKILLS_ROOT,
  WORKSPACE_ROOT,
} from '@shared/knowledge/pathRoots'
import { isNestedTrashPath } from '@shared/knowledge/treePaths'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { Spinner } from '@renderer/kit/controls/Spinner'
import {
  createTrashClient,
  type TrashEntry,
} from '@renderer/services/loomwell/knowledge/trashClient'
import type { Connection } from '@renderer/services/session/connection'
import { isAdministrator, useCurrentUser } from '@renderer/services/session/currentUser'
import type { TreeOverlay, TreeTarget } from './treeTarget'

interface TreeMenuProps {
  connection: Connection
  target: TreeTarget
  /** A Space, or an area that everybody has. */
  isRoot: boolean
  /** The Spaces whose documents have access rules, by the first segment of their paths. */
  spaceCodes: readonly string[]
  at: { x: number; y: number }
  anchorRef: RefObject<HTMLElement | null>
  onChoose(next: TreeOverlay): void
  onNewFolder(): void
  onOpenAccess(): void
  onClose(): void
}

interface MenuEntry {
  label: string
  Icon: LucideIcon
  onSelect(): void
  isPending?: boolean
  isDanger?: boolean
}

/** "miss" where only moving the item out by hand brings it back. */
type TrashLookup = 'pending' | 'miss' | TrashEntry

/**
 * Outside the trash no request is sent and the result stays 'pending', which entries then never
 * reads. A failed request counts as 'miss', so people can still move the item out by hand.
 */
function useTrashLookup({ transport }: Connection, path: string, isTrashed: boolean): TrashLookup {
  const [lookup, setLookup] = useState<TrashLookup>('pending')
  useEffect(() => {
    if (!isTrashed) return
    // Each run of the effect has its own flag. Cleanup clears it, so a late answer for an earlier
    // path or a closed menu is dropped.
    let isOpen = true
    const settle = (result: TrashLookup) => isOpen && setLookup(result)
    createTrashClient(transport)
      .lookupTrashEntry(path)
      .then(settle, () => settle('miss'))
    return () => {
      isOpen = false
    }
  }, [transport, path, isTrashed])
  return lookup
}

/** What people can do with a row of the tree. */
export function TreeMenu({
  connection,
  target,
  isRoot,
  spaceCodes,
  at,
  anchorRef,
  onChoose,
  onNewFolder,
  onOpenAccess,
  onClose,
}: TreeMenuProps) {
  const { path, name, isFolder, hint } = target
  const root = loomwellPathRootOf(path) ?? ''
  const isTrashed = isTrashPath(path)
  const lookup = useTrashLookup(connection, path, isTrashed)
  const role = useCurrentUser()?.role

  const choice = (kind: 'move' | 'copy' | 'trash' | 'purge' | 'classify') => () =>
    onChoose({ kind, target })
  const newFolder = { label: 'New folder…', Icon: FolderPlus, onSelect: onNewFolder }
  const classify = { label: 'Classify folder…', Icon: Lock, onSelect: choice('classify') }
  const move = { label: 'Move to…', Icon: FolderInput, onSelect: choice('move') }

  function entriesInTrash(): MenuEntry[] {
    // If one of these conditions fails, the entry is left out of the menu, not shown as disabled.
    const canPurge =
      isFolder && isNestedTrashPath(path) && root !== SKILLS_ROOT && isAdministrator(role)
    // A string means 'pending' or 'miss', and both give the move entry, with a spinner while
    // pending. A TrashEntry puts Recover in the same first place.
    const wayBack =
      typeof lookup === 'string'
        ? { ...move, isPending: lookup === 'pending' }
        : {
            label: 'Recover',
            Icon: RotateCcw,
            onSelect: () => onChoose({ kind: 'recover', target, trashEntry: lookup }),
          }
    const purge = {
      label: 'Delete permanently',
      Icon: Trash2,
      isDanger: true,
      onSelect: choice('purge'),
    }
    return canPurge ? [wayBack, purge] : [wayBack]
  }

  function entries(): MenuEntry[] {
    // Asked before isRoot, so a root that lies in the trash gets the trash entries and no new
    // folder.
    if (isTrashed) return entriesInTrash()
    if (isRoot) return [newFolder]
    // Apart from the workspace root, a document whose root is 'handbook' gets Access only if
    // spaceCodes holds 'handbook'. Folders and other kinds of entry do not get it.
    const hasRules =
      hint?.type === 'document' && (root === WORKSPACE_ROOT || spaceCodes.includes(root))
    return [
      ...(isFolder ? [newFolder, classify] : []),
      move,
      { label: 'Copy to…', Icon: Copy, onSelect: choice('copy') },
      ...(hasRules ? [{ label: 'Access', Icon: Lock, onSelect: onOpenAccess }] : []),
      { label: 'Trash', Icon: Trash2, onSelect: choice('trash') },
    ]
  }

  return (
    <FloatingMenu
      label={`${name} actions`}
      className="file-tree-menu"
      placement="under"
      at={at}
      anchorRef={anchorRef}
      onClose={onClose}
    >
      {entries().map(({ label, Icon, isPending = false, isDanger, onSelect }, at) => (
        <FloatingMenuItem
          // The way out of the trash keeps the focus when it is found.
          key={at}
          icon={isPending ? <Spinner /> : <Icon />}
          danger={isDanger}
          waiting={isPending}
          onSelect={onSelect}
        >
          {label}
        </FloatingMenuItem>
      ))}
    </FloatingMenu>
  )
}
