import { type MouseEvent, useMemo } from 'react'
import { documentReferenceCitations, MarkdownMessage } from '@renderer/features/markdown'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import './documentText.css'

interface ReadViewProps {
  document: Pick<LoomwellDocument, 'path' | 'companyWide'>
  content: string
  citationConversationId?: string
  onOpenWikiTarget?: (target: string, documentPath: string, event: MouseEvent) => void
}

/** The text of a Markdown document, to read. */
export function ReadView({
  document,
  content,
  citationConversationId,
  onOpenWikiTarget,
}: ReadViewProps) {
  const citations = useMemo(() => documentReferenceCitations(content), [content])
  return (
    <div className="document-text document-text--read">
      <MarkdownMessage
        text={content}
        citations={citations}
        companyWide={document.companyWide}
        citationConversationId={citationConversationId}
        documentPath={document.path}
        onWikiLinkClick={
          onOpenWikiTarget && ((target, event) => onOpenWikiTarget(target, document.path, event))
        }
      />
    </div>
  )
}
