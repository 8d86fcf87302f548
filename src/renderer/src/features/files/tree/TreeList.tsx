/*
 * Turns the content of the tree's store into rows and draws only some of them, in a list that
 * keeps the height of all. Content and the draft folder give the rows, the rows give their places,
 * and the places with the scroller give the range to draw. useRowFocus works on the same rows and
 * places for the keyboard, the focus and the tab stop.
 */
import { type MouseEvent, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import type { NewFolder } from '../newFolder/useNewFolder'
import type { SpacesTree } from './createSpacesTree'
import { useDrawnRows } from './drawnRows'
import { placeRows } from './rowPlaces'
import type { RowActions } from './TreeNodeRow'
import { type NodeRow, treeRows } from './treeRows'
import { TreeRowView } from './TreeRowView'
import { useRowFocus } from './useRowFocus'

interface TreeListProps extends Omit<RowActions, 'onToggle'> {
  tree: SpacesTree
  newFolder: NewFolder
  activePath: string | null
  /** The row whose menu is open. */
  menuPath: string | null
  /** A secondary click beside all rows. */
  onBackgroundMenu(): void
}

/** The rows of the tree, of which only those near what is seen are drawn. */
export function TreeList({
  tree,
  newFolder,
  onOpenMenu,
  onBackgroundMenu,
  ...rowProps
}: TreeListProps) {
  const content = useStore(tree.store)
  const newFolderIn = newFolder.draft?.parentPath ?? null
  // The tops, the drawn range, the focused index and the draft index all count along this array.
  // Filtering or sorting rows further down would put them at the wrong places.
  const rows = useMemo(() => treeRows(content, newFolderIn), [content, newFolderIn])
  const places = useMemo(() => placeRows(rows), [rows])
  const scroller = useRef<HTMLDivElement>(null)
  const drawn = useDrawnRows(scroller, places.tops)

  function openMenuByKey(row: NodeRow, item: HTMLElement) {
    // A key press has no pointer position, so the menu opens at the lower left corner of the name,
    // or of the whole item if no name is found in it.
    const { left, bottom } = (item.querySelector('.file-area-name') ?? item).getBoundingClientRect()
    onOpenMenu(row, item, { x: left, y: bottom })
  }
  const focus = useRowFocus({
    rows,
    isReadAnew: content.spacesStatus === 'loading',
    places,
    scroller,
    activePath: rowProps.activePath,
    onToggle: tree.toggle,
    onOpenMenu: openMenuByKey,
  })

  function openBackgroundMenu(event: MouseEvent) {
    // A row is left to handle its own secondary click. Elsewhere the browser's menu is held back
    // and the background one opens.
    const isOnRow = event.target instanceof Element && event.target.closest('.file-area-row')
    if (isOnRow) return
    event.preventDefault()
    onBackgroundMenu()
  }

  const { focusedIndex, tabStop } = focus
  // This is -1 without a draft. It still goes into indexes, but rows[-1] is undefined, so nothing
  // is drawn for it.
  const draftIndex = rows.findIndex(({ kind }) => kind === 'newFolder')
  // The end is not included: first 10 and end 14 give 10, 11, 12 and 13.
  const seen = Array.from({ length: drawn.end - drawn.first }, (_, offset) => drawn.first + offset)
  /** Where people are at work stays drawn. Out of its order it would be moved, and lose the focus. */
  const indexes = new Set([...seen, focusedIndex, draftIndex])
  return (
    <div className="file-tree-scroller" ref={scroller} onContextMenu={openBackgroundMenu}>
      {content.spacesStatus === 'loading' && <SpacesSkeleton />}
      <ul
        className="file-area-list"
        style={{ height: places.height }}
        onFocus={(event) => focus.noteFocus(event.target)}
        onBlur={focus.noteBlur}
        onKeyDown={focus.moveByKey}
      >
        {[...indexes]
          .toSorted((one, other) => one - other)
          .map((index) => {
            const row = rows[index]
            return (
              row && (
                <TreeRowView
                  {...rowProps}
                  key={row.key}
                  row={row}
                  top={places.tops[index] ?? 0}
                  tree={tree}
                  newFolder={newFolder}
                  tabStop={tabStop}
                  onToggle={tree.toggle}
                  onOpenMenu={onOpenMenu}
                />
              )
            )
          })}
      </ul>
    </div>
  )
}

const WIDTHS = ['38%', '46%', '58%', '44%']

/** The shape of the Spaces, which are on their way. */
const SpacesSkeleton = () => (
  <div className="file-tree-skeleton" role="status" aria-label="Loading Spaces">
    {WIDTHS.map((width) => (
      <span key={width} style={{ width }} />
    ))}
  </div>
)
