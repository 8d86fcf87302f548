/*
 * Shows the content of a document to read: YAML and HTML as they were written, anything else as
 * Markdown. The body and the citations are both derived from the same content, and clicks on
 * citations and wiki links go back to the reader's controller with the scope the document was
 * opened in.
 */
import { useMemo } from 'react'
import {
  documentViewer,
  type DocumentReaderState,
  useDocumentReader,
} from '@renderer/features/documents'
import {
  documentMarkdownBody,
  documentReferenceCitations,
  MarkdownMessage,
} from '@renderer/features/markdown'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'

interface DocumentTextProps {
  document: LoomwellDocument
  reader: DocumentReaderState
}

/** The text of a document, to read. */
export function DocumentText({ document, reader }: DocumentTextProps) {
  const { openSource, openWikiTarget } = useDocumentReader()
  const { content, path } = document
  const { companyWide, citationConversationId } = reader
  // Both results are kept until the content changes. They stand above the early return because
  // hooks must run in the same order with each render.
  const text = useMemo(() => documentMarkdownBody(content), [content])
  const citations = useMemo(() => documentReferenceCitations(content), [content])
  const viewer = documentViewer(document)
  if (viewer === 'yaml' || viewer === 'html') return <pre className="reader-source">{content}</pre>

  // Shared by both kinds of links. Wiki links add the path of this document as their base; a
  // citation without a source does nothing when clicked.
  const options = { companyWide, citationConversationId, isFollowed: true }
  return (
    <article className="reader-text">
      <MarkdownMessage
        text={text}
        citations={citations}
        documentPath={path}
        companyWide={companyWide}
        citationConversationId={citationConversationId}
        onCitationClick={(_index, source, event) =>
          source && void openSource(source, { ...options, event })
        }
        onWikiLinkClick={(target, event) =>
          void openWikiTarget(target, { ...options, basePath: path, event })
        }
      />
    </article>
  )
}
