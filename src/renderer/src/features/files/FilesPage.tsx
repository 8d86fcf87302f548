import { useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { lastSegment } from '@shared/text/pathSegments'
import { showDocumentAccess, useDocumentReader, useFilesSearch } from '@renderer/features/documents'
import { classNames } from '@renderer/kit/controls/classNames'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { useResizablePanel } from '@renderer/kit/controls/useResizablePanel'
import '@renderer/kit/pages/PageSheet.css'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useConnection } from '@renderer/services/session/connection'
import './FilesPage.css'
import { createFileBrowser, shownPath } from './page/createFileBrowser'
import { FilePreview } from './page/FilePreview'
import { keepScroll } from './page/keepScroll'
import { storedSelection } from './page/selection'
import { fileTreeWidth } from './page/treeWidth'
import { SpaceMembersLayer } from './spaces/SpaceMembersLayer'
import { FileTree } from './tree/FileTree'

const TREE_SCROLL_KEY = 'loomwell.fileBrowser.treeScrollTop.v1'

/** The team's documents: where they lie, and the one that is open. */
export function FilesPage() {
  const connection = useConnection()
  const { openDocumentWindow } = useDocumentReader()
  const { filesPreferenceScopeKey: scopeKey, filesCompanyWideSearch } = useFilesSearch()
  const browser = useMemo(
    () =>
      createFileBrowser({ connection, selection: storedSelection(scopeKey), openDocumentWindow }),
    [connection, scopeKey, openDocumentWindow],
  )
  useStarted(browser)
  const activePath = useStore(browser.store, shownPath)

  const page = useRef<HTMLDivElement>(null)
  const tree = useRef<HTMLDivElement>(null)
  const { width, isResizing, startResize, resizeByKey } = useResizablePanel(fileTreeWidth, page)
  useEffect(
    () =>
      tree.current ? keepScroll(tree.current, '.file-tree-scroller', TREE_SCROLL_KEY) : undefined,
    [],
  )

  return (
    <div
      ref={page}
      className={classNames('page-with-sheet files-page', isResizing && 'files-page--resizing')}
      style={{ '--file-browser-tree-width': `${width}px` }}
    >
      <div ref={tree} className="files-tree" role="group" aria-label="File browser folders">
        <FileTree
          activePath={activePath}
          onOpenDocument={(path, hint, click) => {
            const companyWide = filesCompanyWideSearch || hint.accessSource === 'company_wide'
            void browser.open(path, { hint, click, companyWide })
          }}
          onOpenAccess={(path, hint) => {
            if (path !== activePath) void browser.open(path, { hint })
            if (!connection || hint.type !== 'document') return
            showDocumentAccess({ connection, path, title: lastSegment(path) ?? path })
          }}
          onMoved={browser.follow}
        />
      </div>
      <SpaceMembersLayer />
      <ResizeHandle
        label="Resize file browser sidebar"
        className="files-resizer"
        onResizeStart={startResize}
        onResizeByKey={resizeByKey}
      />
      <FilePreview browser={browser} companyWide={filesCompanyWideSearch} />
    </div>
  )
}
