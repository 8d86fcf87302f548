/*
 * Renders the bar above an open file, with its name, path, classification, gallery steps and
 * actions, all derived from the props without state of its own. The toolbar of a document viewer
 * is not rendered here: the header only offers a span and hands its element to
 * tools.setToolbarHost. While the file is out of sight, the header stays mounted but hidden.
 */
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { parentPathFor } from '@shared/knowledge/treePaths'
import { lastSegment } from '@shared/text/pathSegments'
import {
  ClassificationControl,
  documentName,
  type NodeTools,
  viewerToolsLabel,
  saysReadOnly,
} from '@renderer/features/documents'
import { NodeActions } from '@renderer/features/reader'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import { GalleryNavigation } from './GalleryNavigation'
import type { GalleryPosition } from './imageGallery'
import { type OpenFile, pathOf } from './openFiles'

interface FileHeaderProps {
  file: OpenFile
  tools: NodeTools
  /** Null for everything but an image. */
  gallery: GalleryPosition | null
  onOpenImage(image: KnowledgeTreeEntry): void
}

/** What is open, and what people can do with it. */
export function FileHeader({ file, tools, gallery, onOpenImage }: FileHeaderProps) {
  const { node } = file
  // Undefined for anything but a document, which turns off the toolbar host, the permission check
  // and the access actions below.
  const document = node.kind === 'document' ? node.document : undefined
  const path = formatLoomwellPathForDisplay(pathOf(file))
  // Falls back to the whole path if it has no last segment.
  const fileName = lastSegment(path) ?? path
  // A document for which saysReadOnly holds gets no badge here. Otherwise one of two reasons is
  // enough: company-wide access, for any kind of file, or the read_only level, which counts for
  // documents alone. An image opened company-wide is therefore marked, while the read_only level
  // by itself does not mark it.
  const isReadOnly =
    !(document && saysReadOnly(document)) &&
    (file.accessSource === 'company_wide' ||
      (document !== undefined && tools.previewProps.permissionLevel === 'read_only'))
  return (
    <header className="document-header" hidden={!isInSight(file.access)}>
      <h2>{documentName({ document, path })}</h2>
      <span className="document-path" title={path}>
        {parentPathFor(path)}
        <span className="visually-hidden">/{fileName}</span>
      </span>
      {tools.classification && (
        <ClassificationControl
          projection={tools.classification}
          saysReadOnly={
            document !== undefined && tools.previewProps.permissionLevel === 'read_only'
          }
          onUpdated={tools.reloadClassification}
        />
      )}
      <div className="document-actions">
        {gallery && gallery.total > 1 && <GalleryNavigation {...gallery} onOpen={onOpenImage} />}
        {document && (
          <span ref={tools.setToolbarHost} role="group" aria-label={viewerToolsLabel(document)} />
        )}
        {isReadOnly && <span className="document-read-only">Read-only</span>}
        <NodeActions
          tools={tools}
          label={document ? 'Document actions' : 'File actions'}
          isWide
          // Files have no access rules of their own here.
          hasAccess={document !== undefined}
        />
      </div>
    </header>
  )
}
