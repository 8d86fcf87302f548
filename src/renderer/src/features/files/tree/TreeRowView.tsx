/*
 * Turns one TreeRow into a list item at a given offset. Dividers, notes and the draft of a new
 * folder are settled by early returns, in the course of which the type narrows to the node row
 * that TreeNodeRow needs. The RowActions callbacks are gathered in the rest parameter and passed
 * on untouched.
 */
import type { CSSProperties } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { NewFolderRow } from '../newFolder/NewFolderRow'
import type { NewFolder } from '../newFolder/useNewFolder'
import { SpaceTools } from '../spaces/SpaceTools'
import type { SpacesTree } from './createSpacesTree'
import { type RowActions, TreeNodeRow } from './TreeNodeRow'
import type { TreeRow } from './treeRows'

interface TreeRowViewProps extends RowActions {
  row: TreeRow
  top: number
  tree: SpacesTree
  newFolder: NewFolder
  activePath: string | null
  menuPath: string | null
  tabStop: string | undefined
}

/** One line of the tree, at its place in the list. */
export function TreeRowView({
  row,
  top,
  tree,
  newFolder,
  activePath,
  menuPath,
  tabStop,
  ...actions
}: TreeRowViewProps) {
  // A row without a depth, such as one that lacks the field, is set to 0, so the custom property
  // is defined for each kind.
  const style: CSSProperties = { top, '--depth': 'depth' in row ? row.depth : 0 }
  if (row.kind === 'divider') return <li className="file-area-divider" style={style} />
  // Failed notes must be caught before the plain ones below, which would show the text without a
  // way to retry.
  if (row.kind === 'note' && row.isFailure) {
    return (
      <li className="file-area-row file-area-failure" style={style}>
        <ReadFailure text={row.text} onRetry={tree.retry} />
      </li>
    )
  }
  if (row.kind === 'note') {
    return (
      <li className="file-area-row file-area-note" style={style}>
        {row.text}
      </li>
    )
  }
  if (row.kind === 'newFolder') {
    const { draft } = newFolder
    // Without a draft the row renders nothing, even if it is still in the list.
    return draft && <NewFolderRow {...newFolder} draft={draft} style={style} />
  }
  const { space, key, isCompanyWide } = row
  return (
    <TreeNodeRow
      {...actions}
      row={row}
      style={style}
      isActive={activePath === key}
      isMenuTarget={menuPath === key}
      isTabStop={tabStop === key}
    >
      {space?.role === 'admin' && !isCompanyWide && <SpaceTools space={space} tree={tree} />}
    </TreeNodeRow>
  )
}
