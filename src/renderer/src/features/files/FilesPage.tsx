/*
 * Shows the folder tree beside a preview of the open document, with one browser controller behind
 * both. Clicks in the tree go to browser.open, and the active path comes back through the
 * controller's store. Each move to another file is written into the router's history by onNext,
 * and a changed history entry is handed back to browser.reopen by useWayBack. Every history entry
 * carries the preference scope, so that entries of another scope are not reopened.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { lastSegment } from '@shared/text/pathSegments'
import { showDocumentAccess, useDocumentReader, useFilesSearch } from '@renderer/features/documents'
import { classNames } from '@renderer/kit/controls/classNames'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { keepScroll, storedScroll } from '@renderer/kit/pages/keepScroll'
import { ListEdge } from '@renderer/kit/pages/ListEdge'
import { ListReturn } from '@renderer/kit/pages/ListReturn'
import '@renderer/kit/pages/PageSheet.css'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import './FilesPage.css'
import { createFileBrowser, type FileBrowser, shownPath } from './page/createFileBrowser'
import { FilePreview } from './page/FilePreview'
import { isVisit, storedSelection } from './page/selection'
import { SpaceMembersLayer } from './spaces/SpaceMembersLayer'
import { FileTree } from './tree/FileTree'

const TREE_SCROLL = storedScroll('loomwell.fileBrowser.treeScrollTop.v1')

/** The team's documents: where they lie, and the one that is open. */
export function FilesPage() {
  const connection = useConnection()
  const { openDocumentWindow } = useDocumentReader()
  const { filesPreferenceScopeKey: scopeKey, filesCompanyWideSearch } = useFilesSearch()
  const navigate = useNavigate()
  // Another connection or scope makes a new browser, which begins with the selection stored for
  // that scope.
  const browser = useMemo(
    () =>
      createFileBrowser({
        connection,
        selection: storedSelection(scopeKey),
        openDocumentWindow,
        // The order matters. The current entry is first rewritten to hold the file being left,
        // then a new entry is pushed for the next one. Going from a.md to b.md leaves a.md in the
        // entry beneath, where a step back finds it.
        onNext(left, next) {
          navigate('/files', { replace: true, state: { scopeKey, file: left } })
          navigate('/files', { replace: false, state: { scopeKey, file: next } })
        },
      }),
    [connection, scopeKey, openDocumentWindow, navigate],
  )
  useStarted(browser)
  useWayBack(browser, scopeKey)
  const activePath = useStore(browser.store, shownPath)
  const { key } = useLocation()
  /** The visit on which somebody has gone back from the open file to the folders. */
  const [leftVisit, setLeftVisit] = useState<string | null>(null)
  // The visit is remembered by its location key instead of a flag, so a visit with another key
  // shows its file again without any reset.
  const coversList = activePath !== null && key !== leftVisit

  const tree = useRef<HTMLDivElement>(null)
  useEffect(
    () => (tree.current ? keepScroll(tree.current, '.file-tree-scroller', TREE_SCROLL) : undefined),
    [],
  )

  return (
    <div
      className={classNames('page-with-sheet takes-turns files-page', coversList && 'covers-list')}
    >
      <div ref={tree} className="files-tree" role="group" aria-label="File browser folders">
        <FileTree
          activePath={activePath}
          onOpenDocument={(path, hint, click) => {
            // Choosing the file that is already open may not lead to a new key, so the mark is
            // cleared here or the list would stay in front.
            setLeftVisit(null)
            const companyWide = filesCompanyWideSearch || hint.accessSource === 'company_wide'
            void browser.open(path, { hint, click, companyWide })
          }}
          onOpenAccess={(path, hint) => {
            if (path !== activePath) void browser.open(path, { hint })
            // Folders have no access view here; for them the opening above is all that happens.
            if (!connection || hint.type !== 'document') return
            showDocumentAccess({ connection, path, title: lastSegment(path) ?? path })
          }}
          onMoved={browser.follow}
        />
      </div>
      <SpaceMembersLayer />
      <ListEdge label="Resize file browser sidebar" />
      {coversList && <ListReturn title="Spaces" onReturn={() => setLeftVisit(key)} />}
      <FilePreview browser={browser} companyWide={filesCompanyWideSearch} />
    </div>
  )
}

/** Whoever goes back or forward within the page finds the file from then. From elsewhere, it is the last one. */
function useWayBack(browser: FileBrowser, scopeKey: string) {
  const { key, state } = useLocation()
  const visit = useRef(key)
  useEffect(() => {
    // The ref starts with the key of the first render, so arriving on the page reopens nothing. It
    // also stops reruns caused by a new browser or scope while the visit is the same.
    if (visit.current === key) return
    visit.current = key
    if (isVisit(state) && state.scopeKey === scopeKey) browser.reopen(state.file)
  }, [browser, scopeKey, key, state])
}
