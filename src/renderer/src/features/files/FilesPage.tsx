import { useEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { lastSegment } from '@shared/text/pathSegments'
import { showDocumentAccess, useDocumentReader, useFilesSearch } from '@renderer/features/documents'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { keepScroll, storedScroll } from '@renderer/kit/pages/keepScroll'
import { ListEdge } from '@renderer/kit/pages/ListEdge'
import '@renderer/kit/pages/PageSheet.css'
import { useConnection } from '@renderer/services/session/connection'
import './FilesPage.css'
import { createFileBrowser, shownPath } from './page/createFileBrowser'
import { FilePreview } from './page/FilePreview'
import { storedSelection } from './page/selection'
import { SpaceMembersLayer } from './spaces/SpaceMembersLayer'
import { FileTree } from './tree/FileTree'

const TREE_SCROLL = storedScroll('loomwell.fileBrowser.treeScrollTop.v1')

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

  const tree = useRef<HTMLDivElement>(null)
  useEffect(
    () => (tree.current ? keepScroll(tree.current, '.file-tree-scroller', TREE_SCROLL) : undefined),
    [],
  )

  return (
    <div className="page-with-sheet files-page">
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
      <ListEdge label="Resize file browser sidebar" />
      <FilePreview browser={browser} companyWide={filesCompanyWideSearch} />
    </div>
  )
}
