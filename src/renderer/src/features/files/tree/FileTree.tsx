import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { uniqueId } from '@shared/ids/uniqueId'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { companionAssetsPath, parentPathFor } from '@shared/knowledge/treePaths'
import {
  type OpenClick,
  snapshotDocumentOpenClickEvent,
  useFilesSearch,
} from '@renderer/features/documents'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import {
  inferDocumentImageContentType,
  isDroppableDocumentImage,
} from '@renderer/services/loomwell/uploads/documentImages'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { useNewFolder } from '../newFolder/useNewFolder'
import { type SpacesTree, spacesTreeOf } from './createSpacesTree'
import './FileTree.css'
import { TreeHeader } from './TreeHeader'
import { TreeList } from './TreeList'
import { TreeOverlays } from './TreeOverlays'
import { hintOf, targetOf, type TreeOverlay } from './treeTarget'

export interface FileTreeProps {
  /** What the page shows beside the tree. */
  activePath: string | null
  onOpenDocument(path: string, hint: ReaderEntityHint, click: OpenClick): void
  /** Shows who may open a document. */
  onOpenAccess(path: string, hint: ReaderEntityHint): void
  /** A document or folder is at another path now. Whoever shows it, or something in it, opens it there. */
  onMoved(from: string, to: string): void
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
}: FileTreeProps & { connection: Connection }) {
  const tree = spacesTreeOf(connection)
  const { filesCompanyWideSearch } = useFilesSearch()
  useEffect(() => tree.setCompanyWide(filesCompanyWideSearch), [tree, filesCompanyWideSearch])
  useStarted(tree)

  const newFolder = useNewFolder(connection, tree)
  const [overlay, setOverlay] = useState<TreeOverlay | null>(null)
  /** The row that the menu or dialog was opened from. */
  const anchor = useRef<HTMLElement>(null)
  const beforeAnchor = useRef<HTMLElement>(null)
  const access = useStore(tree.store, tree.access)
  const [knownAccess, setKnownAccess] = useState(access)
  if (knownAccess !== access) {
    setKnownAccess(access)
    setOverlay(null)
    newFolder.discard()
  }

  const createSpace = () => setOverlay({ kind: 'createSpace' })
  function leaveRow(path: string) {
    const item = anchor.current
    if (item?.dataset.path !== path) return
    // The deployment may have told the tree already that the row is gone.
    anchor.current = item.isConnected ? itemBefore(item) : beforeAnchor.current
  }

  /** The row of an open menu closes it, too. A press in the menu itself arrives here as well. */
  function closeMenuByPress({ target, currentTarget }: PointerEvent) {
    const isInTree = target instanceof Node && currentTarget.contains(target)
    if (isInTree) setOverlay((open) => (open?.kind === 'menu' ? null : open))
  }

  return (
    <section className="file-tree" aria-label="Spaces" onPointerDownCapture={closeMenuByPress}>
      <TreeHeader onCreateSpace={createSpace} />
      <TreeList
        tree={tree}
        newFolder={newFolder}
        activePath={activePath}
        menuPath={overlay?.kind === 'menu' ? overlay.target.path : null}
        onBackgroundMenu={createSpace}
        onOpen={(row, click) =>
          onOpenDocument(row.entry.path, hintOf(row), snapshotDocumentOpenClickEvent(click))
        }
        onOpenMenu={(row, item, at) => {
          anchor.current = item
          beforeAnchor.current = itemBefore(item)
          setOverlay({ kind: 'menu', target: targetOf(row), isRoot: row.depth === 0, at })
        }}
        onDropImages={({ entry }, files) => void dropImages(connection, tree, entry.path, files)}
      />
      {overlay && (
        <TreeOverlays
          connection={connection}
          tree={tree}
          overlay={overlay}
          anchorRef={anchor}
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

/** What a row leaves the focus to when it goes: the one above it. */
function itemBefore(item: HTMLElement): HTMLElement | null {
  let line = item.closest('li')?.previousElementSibling
  while (line && !line.querySelector('[data-path]')) line = line.previousElementSibling
  return line?.querySelector<HTMLElement>('[data-path]') ?? null
}

/** Adds images to a document without touching its text, one after another, and shows them below it. */
async function dropImages(
  { transport }: Connection,
  tree: SpacesTree,
  documentPath: string,
  files: readonly File[],
) {
  const images = files.filter(isDroppableDocumentImage)
  if (images.length === 0) return
  const access = tree.access()
  const { uploadDocumentImage } = createKnowledgeClient(transport)
  for (const image of images) {
    const { name } = image
    const contentType = image.type || inferDocumentImageContentType(name)
    try {
      const bytes = new Uint8Array(await image.arrayBuffer())
      await uploadDocumentImage(documentPath, { name, contentType, bytes }, uniqueId())
    } catch {
      // The others are still worth having.
    }
  }
  if (access.aborted) return
  tree.reload(parentPathFor(documentPath))
  tree.reload(companionAssetsPath(documentPath))
  tree.open(companionAssetsPath(documentPath))
}
