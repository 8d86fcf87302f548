import { useMemo } from 'react'
import {
  documentMarkdownBody,
  documentReferenceCitations,
  MarkdownMessage,
  type MarkdownMessageProps,
} from '@renderer/features/markdown'

/** How an answer opens what it names. */
export type AnswerLinks = Pick<MarkdownMessageProps, 'onCitationClick' | 'onWikiLinkClick'>

interface AgentRunAnswerProps extends Pick<MarkdownMessageProps, 'renderChatBlocks'> {
  text: string
  links: AnswerLinks
}

/** What an agent in the background answered, with the sources that it carries along. */
export function AgentRunAnswer({ text, links, renderChatBlocks }: AgentRunAnswerProps) {
  const citations = useMemo(() => documentReferenceCitations(text), [text])
  return (
    <MarkdownMessage
      {...links}
      text={documentMarkdownBody(text)}
      citations={citations}
      preserveSourceText
      renderChatBlocks={renderChatBlocks}
    />
  )
}
