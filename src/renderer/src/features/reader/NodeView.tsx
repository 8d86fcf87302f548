import {
  type DocumentReaderState,
  EntityPreview,
  previewNodeOf,
  useDocumentReader,
} from '@renderer/features/documents'

/** Whatever the reader has open; links inside lead on within the panel. */
export function NodeView({ reader }: { reader: DocumentReaderState }) {
  const { openLoomwellPath, openWikiTarget } = useDocumentReader()
  const node = previewNodeOf(reader)
  const { companyWide, citationConversationId } = reader
  const context = { companyWide, citationConversationId, isFollowed: true }
  return (
    node && (
      <EntityPreview
        node={node}
        companyWide={companyWide}
        citationConversationId={citationConversationId}
        onOpenDocument={(path, event) => void openLoomwellPath(path, { ...context, event })}
        onOpenAsset={(path, hint) => void openLoomwellPath(path, { ...context, hint })}
        onOpenWikiTarget={(target, basePath, event) =>
          void openWikiTarget(target, { ...context, basePath, event })
        }
      />
    )
  )
}
