/*
 * Draws a row of the file tree as a list item: a main button with icon and name and, where they
 * apply, a toggle for linked images, a menu button for touch, the children and a lock. The row
 * keeps no state of the tree; it reads a NodeRow and reports through the RowActions callbacks. A
 * click on the main button toggles a folder and opens anything else. Secondary click and menu
 * button both look up the element with the class file-area-item as the menu's anchor, so the main
 * button has to keep that class.
 */
import { ChevronDown, ChevronRight, Ellipsis, FolderPlus, Lock } from 'lucide-react'
import type { CSSProperties, DragEvent, MouseEvent, ReactNode } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { useFileDrop } from '@renderer/kit/controls/useFileDrop'
import { usesTouch } from '@renderer/kit/lib/usesTouch'
import { nameOfSpace } from '../spaces/spaceRow'
import { RowIcon } from './RowIcon'
import type { NodeRow } from './treeRows'

export interface RowActions {
  /**
   * Gets entry.path when a folder is clicked, but the row's expansionKey when the images of a
   * document are toggled.
   */
  onToggle(path: string): void
  onOpen(row: NodeRow, click: MouseEvent): void
  /**
   * The anchor is the row's main button, and the point is in viewport coordinates.
   */
  onOpenMenu(row: NodeRow, anchor: HTMLElement, at: { x: number; y: number }): void
  onDropImages(row: NodeRow, files: readonly File[]): void
}

interface TreeNodeRowProps extends RowActions {
  row: NodeRow
  style: CSSProperties
  isActive: boolean
  isMenuTarget: boolean
  /** Tab stops at one row; the arrow keys lead to the others. */
  isTabStop: boolean
  /** The tools of a Space, at the end of its row. */
  children?: ReactNode
}

interface RowMenuButtonProps extends Pick<RowActions, 'onOpenMenu'> {
  row: NodeRow
  isOpen: boolean
}

/** Dims what stands after the last dot: the name says what people look for. */
function RowLabel({ row: { label, isFolder } }: { row: NodeRow }) {
  // The name "a.b.md" gives 3, so "a.b" stays plain and ".md" is dimmed. A folder gets -1, which
  // keeps a name like "v1.2" whole.
  const dot = isFolder ? -1 : label.lastIndexOf('.')
  // Zero counts as no ending too: a name like ".env" would otherwise be dimmed from its first
  // letter.
  if (dot <= 0) return <span className="file-area-name">{label}</span>
  return (
    <span className="file-area-name">
      {label.slice(0, dot)}
      <span className="file-area-ending">{label.slice(dot)}</span>
    </span>
  )
}

/** Shows the images that belong to a document. */
function ImagesToggle({ row, onToggle }: Pick<TreeNodeRowProps, 'row' | 'onToggle'>) {
  const { label, isOpen, expansionKey } = row
  const action = isOpen ? 'Hide linked images' : 'Show linked images'
  return (
    <button
      type="button"
      className="file-area-images-toggle"
      tabIndex={-1}
      aria-label={`${action} for ${label}`}
      aria-expanded={isOpen}
      title={action}
      onClick={() => expansionKey && onToggle(expansionKey)}
    >
      {isOpen ? <ChevronDown /> : <ChevronRight />}
    </button>
  )
}

/** Opens the menu of a row for fingers, which have no secondary click. */
function RowMenuButton({ row, isOpen, onOpenMenu }: RowMenuButtonProps) {
  return (
    <IconButton
      variant="borderless"
      size="xs"
      tabIndex={-1}
      aria-label={`Actions for ${row.label}`}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onClick={({ currentTarget }) => {
        const { left, bottom } = currentTarget.getBoundingClientRect()
        // The main button is a sibling of this one, so the search has to start at their common
        // parent.
        const item = currentTarget.parentElement?.querySelector<HTMLElement>('.file-area-item')
        if (item) onOpenMenu(row, item, { x: left, y: bottom })
      }}
    >
      {row.depth === 0 ? <FolderPlus /> : <Ellipsis />}
    </IconButton>
  )
}

export function TreeNodeRow({
  row,
  style,
  isActive,
  isMenuTarget,
  isTabStop,
  onToggle,
  onOpen,
  onOpenMenu,
  onDropImages,
  children,
}: TreeNodeRowProps) {
  const { entry, depth, isFolder, isOpen, isCompanyWide, hasMenu, label, space } = row
  const takesImages = entry.type === 'document' && !isCompanyWide
  const { isDragActive, dropHandlers } = useFileDrop((event: DragEvent) => {
    // The drop ends at this row, so handlers on elements around it do not take the same files
    // again.
    event.stopPropagation()
    const files = Array.from(event.dataTransfer.files)
    // Dragged text can arrive without files; such a drop is ignored.
    if (files.length > 0) onDropImages(row, files)
  }, takesImages)

  function openMenu(event: MouseEvent<HTMLElement>) {
    const { target, currentTarget } = event
    // This precedes the checks below on purpose: React passes events from a portal up through the
    // component tree, and one from a dialog must stop here even though it opens no menu.
    event.stopPropagation()
    // A dialog that was opened from the row is not the row.
    const isInRow = target instanceof Node && currentTarget.contains(target)
    // Leaving before preventDefault keeps the default context menu for rows that have none of
    // their own.
    if (!hasMenu || !isInRow) return
    event.preventDefault()
    const item = currentTarget.querySelector<HTMLElement>('.file-area-item')
    if (item) onOpenMenu(row, item, { x: event.clientX, y: event.clientY })
  }

  return (
    <li
      className={classNames(
        'file-area-row',
        space && 'file-area-row--space',
        depth === 0 && 'file-area-row--root',
        isFolder && 'file-area-row--folder',
        isActive && !isFolder && 'file-area-row--active',
        isMenuTarget && 'file-area-row--menu',
        isDragActive && 'file-area-row--drop',
        isCompanyWide && 'file-area-row--company-wide',
      )}
      style={style}
      aria-level={depth + 1}
      onContextMenu={openMenu}
      {...dropHandlers}
    >
      {!isFolder && row.expansionKey && <ImagesToggle row={row} onToggle={onToggle} />}
      <button
        type="button"
        className="file-area-item"
        data-path={row.key}
        tabIndex={isTabStop ? 0 : -1}
        aria-label={space ? nameOfSpace(space) : label}
        aria-expanded={isFolder ? isOpen : undefined}
        aria-current={isActive && !isFolder ? 'page' : undefined}
        title={label}
        onClick={(event) => (isFolder ? onToggle(entry.path) : onOpen(row, event))}
      >
        <RowIcon row={row} />
        <RowLabel row={row} />
      </button>
      {hasMenu && usesTouch() && (
        <RowMenuButton row={row} isOpen={isMenuTarget} onOpenMenu={onOpenMenu} />
      )}
      {children}
      {space && entry.private && <Lock className="file-area-lock" aria-hidden="true" />}
    </li>
  )
}
