/*
 * Shows the folders, documents and files below a root folder and lets people walk through them.
 * `FolderExplorer` needs a connection and mounts `ConnectedExplorer`, which creates the store that
 * reads listings and knows the current path. Rows and breadcrumb report a folder back to one
 * `open` function, which moves the store on; documents and files go out to the caller's callbacks
 * instead. After a move the focus is taken to the new list once its entries are there.
 */
import { ChevronRight, File, FileText, Folder, Image } from 'lucide-react'
import { Fragment, type MouseEvent, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import {
  folderTitleFromPath,
  isFolderType,
  pathExtension,
  type ReaderEntityHint,
} from '@shared/knowledge/entityKind'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useStarted } from '@renderer/kit/lib/useStarted'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { createFolderExplorer } from './createFolderExplorer'
import { type Crumb, folderBreadcrumb } from './folderEntries'
import './FolderExplorer.css'

export interface FolderExplorerProps {
  rootPath: string
  companyWide?: boolean
  onOpenDocument?: (path: string, event: MouseEvent) => void
  /** Without it, files can be seen but not opened. */
  onOpenAsset?: (path: string, hint: ReaderEntityHint, event: MouseEvent) => void
}

/** The folders and documents below a folder. */
export function FolderExplorer(props: FolderExplorerProps) {
  const connection = useConnection()
  // The rest lives in a component of its own, because its store can only be created with a
  // connection.
  if (!connection) {
    return <p className="folder-explorer-notice">Log in before browsing this folder.</p>
  }
  const { rootPath, companyWide = false } = props
  // The store is created once per mount from these two values. The key mounts a new explorer when
  // either changes; without it, the old root would stay on screen.
  return (
    <ConnectedExplorer {...props} connection={connection} key={`${rootPath}\n${companyWide}`} />
  )
}

/**
 * Stands in while the store has no listing for the path, as before the first read, so that the
 * folder shows as loading and not as empty.
 */
const NOT_READ = { data: null, error: null, loading: true }

function ConnectedExplorer({
  connection,
  rootPath,
  companyWide = false,
  ...actions
}: FolderExplorerProps & { connection: Connection }) {
  const [explorer] = useState(() => createFolderExplorer(connection, rootPath, companyWide))
  useStarted(explorer)
  const { path, listings } = useStore(explorer.store)
  const { data: entries, error, loading } = listings[path] ?? NOT_READ
  const section = useRef<HTMLElement>(null)
  // Set by a move only, so the first listing doesn't draw the focus to itself. A ref will do, as
  // nothing drawn depends on it.
  const hasMoved = useRef(false)

  // The row that was pressed is gone; who uses the keyboard goes on in the new folder.
  useEffect(() => {
    // Entries are null while a folder loads. The flag stays set until they come, and is then
    // cleared so that a later refresh of the same folder leaves the focus alone.
    if (!hasMoved.current || !entries) return
    hasMoved.current = false
    recoverFocus(section.current?.querySelector('li > button'))
  }, [entries])

  // The flag goes first: a folder that was visited before has its entries at once, and the effect
  // must find it set.
  function open(folder: string) {
    hasMoved.current = true
    explorer.open(folder)
  }

  return (
    <section ref={section} className="folder-explorer" aria-label={`Folder contents for ${path}`}>
      <Breadcrumb crumbs={folderBreadcrumb(rootPath, path)} onOpen={open} />
      {loading && (
        <p className="folder-explorer-notice folder-explorer-notice--late" role="status">
          Loading folder...
        </p>
      )}
      {error && <ReadFailure text={failureMessage(error, 'Unable to load this folder.')} />}
      {entries?.length === 0 && <p className="folder-explorer-notice">This folder is empty.</p>}
      {entries && (
        <ul>
          {entries.map((entry) => (
            <li key={entry.path}>
              <FolderExplorerRow entry={entry} onOpenFolder={open} {...actions} />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

const Breadcrumb = ({ crumbs, onOpen }: { crumbs: Crumb[]; onOpen(path: string): void }) => (
  <nav className="folder-explorer-path" aria-label="Folder path">
    {crumbs.map(({ label, path }, index) => {
      // The last crumb is the folder on screen, so it is text and not a button. At the root it is
      // the only one.
      const isCurrent = index === crumbs.length - 1
      return (
        <Fragment key={path}>
          {index > 0 && <ChevronRight aria-hidden="true" />}
          {isCurrent ? (
            <b title={path} aria-current="page">
              {label}
            </b>
          ) : (
            <button type="button" title={path} onClick={() => onOpen(path)}>
              {label}
            </button>
          )}
        </Fragment>
      )
    })}
  </nav>
)

interface FolderExplorerRowProps extends Pick<
  FolderExplorerProps,
  'onOpenDocument' | 'onOpenAsset'
> {
  entry: KnowledgeTreeEntry
  onOpenFolder(path: string): void
}

function FolderExplorerRow({
  entry,
  onOpenFolder,
  onOpenDocument,
  onOpenAsset,
}: FolderExplorerRowProps) {
  const { path, name, type } = entry
  // An entry with an empty name is labelled from its path.
  const label = <span className="folder-explorer-name">{name || folderTitleFromPath(path)}</span>
  if (isFolderType(type)) {
    return (
      <button type="button" title={path} onClick={() => onOpenFolder(path)}>
        <Folder aria-hidden="true" />
        {label}
        <ChevronRight aria-hidden="true" />
      </button>
    )
  }
  // Every type that is neither a folder nor `file_asset` is treated as a document.
  if (type !== 'file_asset') {
    return (
      <button type="button" title={path} onClick={(event) => onOpenDocument?.(path, event)}>
        <FileText aria-hidden="true" />
        {label}
      </button>
    )
  }
  const icon = <AssetIcon entry={entry} />
  // A plain span is also passed over by the `li > button` query that looks for the row to focus.
  if (!onOpenAsset) {
    return (
      <span title={path} className="folder-explorer-static">
        {icon}
        {label}
      </span>
    )
  }
  return (
    <button
      type="button"
      title={path}
      onClick={(event) => onOpenAsset(path, assetHint(entry), event)}
    >
      {icon}
      {label}
    </button>
  )
}

/**
 * Only `company_wide` is passed on as the access source; any other value becomes undefined.
 */
const assetHint = ({ content_type, accessSource }: KnowledgeTreeEntry): ReaderEntityHint => ({
  type: 'file_asset',
  contentType: content_type,
  accessSource: accessSource === 'company_wide' ? accessSource : undefined,
})

function AssetIcon({ entry: { content_type, path, name } }: { entry: KnowledgeTreeEntry }) {
  if (content_type?.startsWith('image/')) return <Image aria-hidden="true" />
  // The extension decides when the content type doesn't say PDF, so "report.pdf" without a type
  // still gets the text icon. Images have no such fallback: they need an `image/` type.
  const isPdf = content_type === 'application/pdf' || pathExtension(name || path) === 'pdf'
  return isPdf ? <FileText aria-hidden="true" /> : <File aria-hidden="true" />
}
