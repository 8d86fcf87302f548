/*
 * Shows the node that the reader has open below a row of tools for it. The node is derived from
 * the reader's state, and `useNodeTools` says which tools it offers and holds whether its history
 * is open. The history and the preview take turns in the same place, while the row of tools stays.
 * Links in the preview go back to the reader's controller.
 */
import { Download, History, Lock, Printer } from 'lucide-react'
import {
  ClassificationControl,
  DocumentHistoryPanel,
  documentName,
  type DocumentReaderState,
  EntityPreview,
  previewNodeOf,
  useDocumentReader,
  useNodeTools,
} from '@renderer/features/documents'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'

/** Whatever the reader has open, with its tools; links inside lead on within the panel. */
export function NodeView({ reader }: { reader: DocumentReaderState }) {
  // Both open something in the reader; their promises are dropped with `void` below, so nothing
  // here waits for them or handles a failure.
  const { openLoomwellPath, openWikiTarget } = useDocumentReader()
  const node = previewNodeOf(reader)
  const { companyWide, citationConversationId, accessSource } = reader
  // The scope goes to the tools and to each link that is followed, so that what opens next is
  // looked up in the same way as this node.
  const scope = { companyWide, citationConversationId }
  // This runs before the check for a missing node, because a hook must not be skipped in some
  // renders. So it is also called when there is no node.
  const tools = useNodeTools(node, { ...scope, accessSource, title: documentName(reader) })
  if (!node) return null
  // Each handler adds its own part to these: the event of the click, a hint about the asset, or
  // the path that a wiki link starts from.
  const options = { ...scope, isFollowed: true }
  return (
    <>
      <div className="reader-tools">
        {tools.classification && (
          <ClassificationControl
            projection={tools.classification}
            onUpdated={tools.reloadClassification}
          />
        )}
        <span ref={tools.setToolbarHost} />
        {tools.canPrint && (
          <Tooltip text="Print page">
            <IconButton
              variant="borderless"
              size="sm"
              aria-label="Print page"
              onClick={tools.print}
            >
              <Printer />
            </IconButton>
          </Tooltip>
        )}
        {tools.canDownload && (
          <Tooltip text="Download file">
            <IconButton
              variant="borderless"
              size="sm"
              aria-label="Download file"
              onClick={tools.download}
            >
              <Download />
            </IconButton>
          </Tooltip>
        )}
        {tools.hasHistory && (
          <Tooltip text="History">
            <IconButton
              ref={tools.moreOptionsRef}
              variant="borderless"
              size="sm"
              aria-label="History"
              aria-pressed={tools.isHistoryOpen}
              onClick={tools.isHistoryOpen ? tools.closeHistory : tools.openHistory}
            >
              <History />
            </IconButton>
          </Tooltip>
        )}
        {tools.permissions.value && (
          <Tooltip text="Access">
            <IconButton
              variant="borderless"
              size="sm"
              aria-label="Access"
              onClick={tools.openAccess}
            >
              <Lock />
            </IconButton>
          </Tooltip>
        )}
      </div>
      {tools.isHistoryOpen ? (
        <DocumentHistoryPanel {...tools.historyProps} />
      ) : (
        <EntityPreview
          node={node}
          {...tools.previewProps}
          onOpenDocument={(path, event) => void openLoomwellPath(path, { ...options, event })}
          onOpenAsset={(path, hint) => void openLoomwellPath(path, { ...options, hint })}
          onOpenWikiTarget={(target, basePath, event) =>
            void openWikiTarget(target, { ...options, basePath, event })
          }
        />
      )}
    </>
  )
}
