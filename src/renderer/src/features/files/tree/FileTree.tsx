import { FolderPlus, Upload } from 'lucide-react'
import { type MouseEvent, useEffect, useMemo, useRef, useState } from 'react'
import { Link } from 'react-router'
import { useStore } from 'zustand'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { type OpenClick, useFilesSearch } from '@renderer/features/documents'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { dropImages } from '../newFolder/dropImages'
import { useNewFolder } from '../newFolder/useNewFolder'
import { spacesTreeOf } from './createSpacesTree'
import './FileTree.css'
import { placeRows } from './rowPlaces'
import { SpacesSkeleton } from './SpacesSkeleton'
import type { TreeAdditions } from './treeAdditions'
import { TreeOverlays } from './TreeOverlays'
import { TreeRowView } from './TreeRowView'
import { type NodeRow, treeRows } from './treeRows'
import { hintOf, targetOf, type TreeOverlay } from './treeTarget'
import { useDrawnRows } from './useDrawnRows'
import { useRowFocus } from './useRowFocus'

export interface FileTreeProps {
  /** What the page shows beside the tree. */
  activePath: string | null
  onOpenDocument(path: string, hint: ReaderEntityHint, click: OpenClick): void
  /** Shows who may open a document; without it the menu does not offer that. */
  onOpenAccess?(path: string, hint: ReaderEntityHint): void
  /** A document or folder is at another path now. Whoever shows it, or something in it, opens it there. */
  onMoved(from: string, to: string): void
  additions?: TreeAdditions
}

/** Every Space that a person sees, folder by folder. */
export function FileTree(props: FileTreeProps) {
  const connection = useConnection()
  return connection && <ConnectedTree {...props} connection={connection} />
}

function ConnectedTree({
  connection,
  activePath,
  onOpenDocument,
  onOpenAccess,
  onMoved,
  additions = {},
}: FileTreeProps & { connection: Connection }) {
  const tree = spacesTreeOf(connection)
  const { filesCompanyWideSearch } = useFilesSearch()
  useEffect(() => tree.setCompanyWide(filesCompanyWideSearch), [tree, filesCompanyWideSearch])
  useEffect(() => tree.follow(), [tree])

  const content = useStore(tree.store)
  const newFolder = useNewFolder(connection, tree)
  const { draft } = newFolder
  const newFolderIn = draft?.parentPath ?? null
  const rows = useMemo(() => treeRows(content, newFolderIn), [content, newFolderIn])
  const places = useMemo(() => placeRows(rows), [rows])
  const scroller = useRef<HTMLDivElement>(null)
  const drawn = useDrawnRows(scroller, places)

  const [overlay, setOverlay] = useState<TreeOverlay | null>(null)
  /** The row that the menu or dialog was opened from. */
  const anchor = useRef<HTMLElement>(null)
  const access = tree.access()
  const [knownAccess, setKnownAccess] = useState(access)
  if (knownAccess !== access) {
    setKnownAccess(access)
    setOverlay(null)
    newFolder.discard()
  }

  function openMenu(row: NodeRow, item: HTMLElement, at: { x: number; y: number }) {
    anchor.current = item
    setOverlay({ kind: 'menu', target: targetOf(row), isRoot: row.depth === 0, at })
  }
  function openMenuByKey(row: NodeRow, item: HTMLElement) {
    const { left, bottom } = item.getBoundingClientRect()
    openMenu(row, item, { x: left + row.depth * 14 + 24, y: bottom - 6 })
  }
  const focus = useRowFocus({
    rows,
    places,
    scroller,
    onToggle: tree.toggle,
    onOpenMenu: openMenuByKey,
  })

  function leaveRow(path: string) {
    if (anchor.current?.dataset.path === path) anchor.current = focus.itemBefore(path)
  }

  async function createFolder() {
    if ((await newFolder.submit()) && draft) focus.focusRow(draft.parentPath)
  }
  function cancelNewFolder() {
    newFolder.discard()
    if (draft) focus.focusRow(draft.parentPath)
  }

  const { CreateSpaceDialog } = additions
  const createSpace = () => setOverlay({ kind: 'createSpace' })
  function createSpaceByClick(event: MouseEvent) {
    if (!CreateSpaceDialog) return
    event.preventDefault()
    createSpace()
  }

  const indexes = Array.from(
    { length: drawn.end - drawn.first },
    (_, offset) => drawn.first + offset,
  )
  const { focusedIndex } = focus
  if (focusedIndex >= 0 && !indexes.includes(focusedIndex)) indexes.push(focusedIndex)

  return (
    <section className="file-tree" aria-label="Spaces">
      <TreeHeader onCreateSpace={CreateSpaceDialog && createSpace} />
      <div
        className="file-tree-scroller"
        ref={scroller}
        onContextMenu={createSpaceByClick}
        onPointerDownCapture={() => overlay?.kind === 'menu' && setOverlay(null)}
      >
        {content.spacesStatus === 'loading' && <SpacesSkeleton />}
        <ul
          className="file-area-list"
          style={{ height: places.height }}
          onFocus={(event) => focus.noteFocus(event.target)}
          onKeyDown={focus.moveByKey}
        >
          {indexes.map((index) => {
            const row = rows[index]
            if (!row) return null
            return (
              <TreeRowView
                key={row.key}
                row={row}
                top={places.tops[index] ?? 0}
                tree={tree}
                newFolder={newFolder}
                SpaceTools={additions.SpaceTools}
                activePath={activePath}
                menuPath={overlay?.kind === 'menu' ? overlay.target.path : null}
                tabStop={focus.tabStop}
                onToggle={tree.toggle}
                onOpen={({ entry }, click) =>
                  onOpenDocument(entry.path, hintOf(row as NodeRow), click)
                }
                onOpenMenu={openMenu}
                onDropImages={({ entry }, files) =>
                  void dropImages(connection, tree, entry.path, files)
                }
                onSubmitNewFolder={() => void createFolder()}
                onCancelNewFolder={cancelNewFolder}
              />
            )
          })}
        </ul>
      </div>
      {overlay && (
        <TreeOverlays
          connection={connection}
          tree={tree}
          overlay={overlay}
          anchorRef={anchor}
          additions={additions}
          onChange={setOverlay}
          onNewFolder={newFolder.begin}
          onOpenAccess={onOpenAccess}
          onMoved={onMoved}
          onLeaveRow={leaveRow}
        />
      )}
    </section>
  )
}

function TreeHeader({ onCreateSpace }: { onCreateSpace?: () => void }) {
  const search = useFilesSearch()
  return (
    <>
      <header className="file-tree-header">
        <h2>Spaces</h2>
        {onCreateSpace && (
          <IconButton
            variant="borderless"
            size="sm"
            aria-label="Create Space"
            title="Create Space"
            onClick={onCreateSpace}
          >
            <FolderPlus />
          </IconButton>
        )}
        <Link
          className="icon-button icon-button--sm"
          to="/file-drop"
          aria-label="Open file drop"
          title="File Drop"
        >
          <Upload />
        </Link>
      </header>
      {search.filesCompanyWideSearchAvailable && (
        <div className="file-tree-search">
          <span>Company Wide Search</span>
          <SlideToggle
            label="Company Wide Search in Files"
            checked={search.filesCompanyWideSearch}
            onChange={search.setFilesCompanyWideSearch}
          />
        </div>
      )}
    </>
  )
}
