import { type MouseEvent, type Ref, useImperativeHandle, useRef, useState } from 'react'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import { WorkflowFilePreview } from '@renderer/features/workflowGraph'
import { NotShown } from '@renderer/kit/controls/NotShown'
import { useFileSaving } from '@renderer/services/loomwell/assets/useFileSaving'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { isWorkflowFile } from '@renderer/services/loomwell/workflows/workflowFile'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { useConnection } from '@renderer/services/session/connection'
import { type DocumentViewer, documentViewer, hasEditor } from '../documentKinds'
import { DocumentFindLayer } from '../find/DocumentFindLayer'
import { FolderExplorer } from '../folder/FolderExplorer'
import { type ImagePlace, readImagesForPaper } from '../images/documentImages'
import { MarkdownDocumentView } from '../markdownView/MarkdownDocumentView'
import { ReadView } from '../markdownView/ReadView'
import { printHtmlMarkup, printRenderedElement } from '../printing/printDocument'
import { documentName } from '../reader/documentReaderTypes'
import { deckText, pageText } from '../saving/documentFormat'
import { saveSessionsOf } from '../saving/saveSessions'
import { AssetCard } from './AssetCard'
import type { PreviewAsset, PreviewNode } from './previewNode'
import { RawSourceView } from './RawSourceView'
import './EntityPreview.css'

const HtmlDocumentView = lazyPage(
  async () => (await import('../livePage/HtmlDocumentView')).HtmlDocumentView,
)

const DeckView = lazyPage(async () => (await import('../deck/DeckView')).DeckView)

export type PrintAction = () => Promise<void>

export interface EntityPreviewProps extends ReadContext {
  node: PreviewNode
  /** The person's right to the document; absent until it is known. */
  permissionLevel?: string
  /** Where the tools of a document stand; without it they head the document. */
  toolbarHost?: HTMLElement | null
  /** The document is on the rail, and its host lets people change its icon. */
  isPinned?: boolean
  /** It has the room of a whole page, where a deck can be presented. */
  isExpanded?: boolean
  /** Prints the document as it is shown; null while none is. */
  printRef?: Ref<PrintAction>
  onOpenDocument?: (path: string, event: MouseEvent) => void
  onOpenAsset?: (path: string, hint: ReaderEntityHint, event: MouseEvent) => void
  onOpenWikiTarget?: (target: string, basePath: string, event: MouseEvent) => void
}

/** Shows any node of the knowledge store in the way that suits it. It fills its parent and scrolls inside. */
export function EntityPreview(props: EntityPreviewProps) {
  const { node, companyWide, citationConversationId, onOpenDocument, onOpenAsset } = props
  if (node.kind === 'folder') {
    return (
      <FolderExplorer
        rootPath={node.path}
        companyWide={companyWide}
        onOpenDocument={onOpenDocument}
        onOpenAsset={onOpenAsset}
      />
    )
  }
  if (node.kind === 'document') return <DocumentPreview {...props} document={node.document} />
  const { asset, kind } = node
  const context = { companyWide, citationConversationId }
  if (asset.contentType === UNDRAWABLE_TYPE) return <RefusedPicture asset={asset} />
  if (kind === 'image') return <ImagePreview key={asset.objectUrl} {...{ asset, context }} />
  // Browsers of Android phones leave PDFs to another program, and their frame empty.
  const isForeign = kind === 'other' || navigator.pdfViewerEnabled === false
  if (isForeign) return <AssetCard {...{ asset, context }} key={asset.path} />
  // The browser would give a third of the width to small pictures of the pages.
  const src = `${asset.viewerUrl ?? asset.objectUrl}#navpanes=0`
  return <iframe className="file-browser-asset-frame" src={src} title={asset.title} />
}

function RefusedPicture({ asset }: { asset: PreviewAsset }) {
  const save = useFileSaving()
  async function saveHeld() {
    save(await (await fetch(asset.objectUrl)).blob(), asset.title)
  }
  return <NotShown isAlone what="This picture" onSave={() => void saveHeld()} />
}

/** Some images are known to other programs only. */
function ImagePreview({ asset, context }: { asset: PreviewAsset; context: ReadContext }) {
  const [isUnknown, setIsUnknown] = useState(false)
  if (isUnknown) return <AssetCard asset={asset} context={context} />
  return (
    <div className="file-browser-asset-image">
      <img src={asset.objectUrl} alt={asset.title} onError={() => setIsUnknown(true)} />
    </div>
  )
}

type DocumentPreviewProps = EntityPreviewProps & { document: LoomwellDocument }

function DocumentPreview({ printRef, ...props }: DocumentPreviewProps) {
  const { document } = props
  const { path, revision } = document
  const title = documentName({ document, path })
  const connection = useConnection()
  const view = useRef<HTMLDivElement>(null)
  // What makes it a deck stands in its text: while somebody edits that, the field stays.
  const [isDeckEdited, setIsDeckEdited] = useState(false)
  const viewer = isDeckEdited ? 'slides' : documentViewer(document)

  useImperativeHandle(printRef, () => async () => {
    if (!connection) return
    if (viewer === 'html') {
      const newest = saveSessionsOf(connection).newest(document, pageText)
      const readImage = readImagesForPaper(connection, placeOf(props))
      return printHtmlMarkup(connection.transport, newest.content, title, readImage)
    }
    if (viewer === 'slides') {
      const { content } = saveSessionsOf(connection).newest(document, deckText)
      const { printDeck } = await import('../deck/printDeck')
      return printDeck(connection, content, title, placeOf(props))
    }
    const text = view.current?.querySelector('.message-content, .raw-source')
    if (text) await printRenderedElement(connection.transport, text, title)
  })

  return (
    <div ref={view} className="document-preview">
      {['markdown', 'yaml'].includes(viewer) && (
        <DocumentFindLayer contentRef={view} revision={`${path}:${revision}`} />
      )}
      <DocumentView {...props} viewer={viewer} onEditDeck={setIsDeckEdited} />
    </div>
  )
}

const placeOf = ({
  document,
  companyWide,
  citationConversationId,
}: DocumentPreviewProps): ImagePlace => ({
  documentPath: document.path,
  companyWide,
  citationConversationId,
})

interface DocumentViewProps extends DocumentPreviewProps {
  viewer: DocumentViewer
  onEditDeck(isEdited: boolean): void
}

function DocumentView(props: DocumentViewProps) {
  const {
    document,
    viewer,
    onEditDeck,
    companyWide,
    citationConversationId,
    permissionLevel,
    toolbarHost,
    isPinned,
    isExpanded,
    onOpenWikiTarget,
  } = props
  const { content, path, displayName } = document
  if (viewer === 'yaml') {
    const source = (
      <RawSourceView contents={content} label={`YAML source: ${displayName || path}`} />
    )
    if (!isWorkflowFile(document)) return source
    return (
      <WorkflowFilePreview
        key={document.id}
        document={document}
        companyWide={companyWide || document.accessSource === 'company_wide'}
      >
        {source}
      </WorkflowFilePreview>
    )
  }
  if (viewer === 'html') {
    return (
      <HtmlDocumentView
        document={document}
        place={placeOf(props)}
        permissionLevel={permissionLevel}
        toolbarHost={toolbarHost}
        isPinned={isPinned}
      />
    )
  }
  if (viewer === 'slides') {
    return (
      <DeckView
        document={document}
        place={placeOf(props)}
        permissionLevel={permissionLevel}
        toolbarHost={toolbarHost}
        canPresent={isExpanded}
        onEdit={onEditDeck}
      />
    )
  }
  const reading = { citationConversationId, onOpenWikiTarget }
  // Nobody writes in what only the search of the whole company shows.
  if (!hasEditor(document)) {
    return (
      <div className="markdown-doc-body">
        <ReadView
          {...reading}
          document={{ path, companyWide: companyWide || document.companyWide }}
          content={content}
        />
      </div>
    )
  }
  return (
    <MarkdownDocumentView
      {...reading}
      document={document}
      canEdit={permissionLevel !== 'read_only'}
      toolbarHost={toolbarHost}
    />
  )
}
