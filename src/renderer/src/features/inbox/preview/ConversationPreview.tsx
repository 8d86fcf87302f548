/*
 * Shows one conversation beside the inbox and lets a person reply to it. A store made per
 * connection and conversation supplies the status, messages and reply state, while the draft lives
 * apart under a key built from the conversation id. A first prompt from the caller becomes the
 * draft at mount and is sent once the store reports 'ready'. Typed replies, suggestions and that
 * first prompt share one send function, whose callback empties the draft only if it still holds
 * what was sent.
 */
import { Maximize2 } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { useChats } from '@renderer/features/chat'
import type { WikiLinkClick } from '@renderer/features/markdown'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { useChatActions } from '@renderer/services/workspace/chatActions'
import { returnedTexts } from '@renderer/services/drafts/sentMessages'
import { useDraft, useDrafts } from '@renderer/services/drafts/useDraft'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import {
  type ConversationPreviewState,
  createConversationPreview,
} from './createConversationPreview'
import { PreviewComposer } from './PreviewComposer'
import { PreviewMessage } from './PreviewMessage'
import { PreviewPanel } from './PreviewPanel'

export interface ConversationPreviewProps {
  conversationId: string
  onClose: () => void
  onWikiLinkClick: WikiLinkClick
  /** Sent as soon as the conversation is on screen. */
  firstPrompt?: string
  /** It is a draft of the conversation now: wherever it was written, it can go. */
  onFirstPromptKept?: () => void
  /** Where the conversation comes from. */
  source?: ReactNode
}

/**
 * Renders nothing without a connection. The key gives each conversation its own mount, so the
 * mount effect and the sent flag start afresh when the id changes.
 */
export function ConversationPreview(props: ConversationPreviewProps) {
  const connection = useConnection()
  if (!connection) return null
  return <OpenConversation key={props.conversationId} {...props} connection={connection} />
}

function OpenConversation({
  connection,
  conversationId,
  onClose,
  onWikiLinkClick,
  firstPrompt = '',
  onFirstPromptKept,
  source,
}: ConversationPreviewProps & { connection: Connection }) {
  const chats = useChats()
  const { openConversation } = useChatActions()
  const preview = useMemo(
    () =>
      createConversationPreview({
        connection,
        conversationId,
        submit: chats.submitNotificationFollowUp,
      }),
    [connection, conversationId, chats],
  )
  useStarted(preview)
  const state = useStore(preview.store)
  const { status, title, messages, isPending, isReplied, failure } = state
  const progress = progressOf(state)

  const chatKey = `conversation:${conversationId}`
  const drafts = useDrafts()
  const [draft, writeDraft] = useDraft(chatKey)
  /** What was written meanwhile stays, as does a thought that a suggestion has interrupted. */
  const send = (prompt: string) =>
    preview.sendFollowUp(prompt, () =>
      writeDraft((now) => (now.trim() === prompt.trim() ? '' : now)),
    )

  // Runs at mount, before waiting for 'ready', so the prompt is already a draft of this
  // conversation if loading fails. The draft is written before the caller is told, because the
  // caller may then drop its own copy.
  const keepFirst = useEffectEvent(() => {
    if (!firstPrompt) return
    writeDraft(firstPrompt)
    onFirstPromptKept?.()
  })
  useEffect(() => keepFirst(), [])

  // A ref outlives renders without causing one. Should the status leave 'ready' and come back, the
  // effect below runs again, and this flag keeps the first prompt from being sent twice.
  const isFirstSent = useRef(false)
  const sendFirst = useEffectEvent(() => {
    if (isFirstSent.current || !firstPrompt.trim()) return
    isFirstSent.current = true
    void send(firstPrompt)
  })
  // Left out when a first prompt was given: the draft then holds the text that keepFirst wrote and
  // sendFirst is about to send.
  const clearTaken = useEffectEvent(() => {
    if (!firstPrompt) returnedTexts(drafts, chatKey, messages)
  })
  const isReady = status === 'ready'
  useEffect(() => {
    if (!isReady) return
    clearTaken()
    sendFirst()
  }, [isReady])

  const list = useRef<HTMLDivElement>(null)
  // Scrolls to the newest message before the browser paints. The list element exists only once the
  // conversation is ready, so isReady has to be a dependency along with the message count.
  useLayoutEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [isReady, messages.length])

  return (
    <PreviewPanel
      className="inbox-preview--conversation"
      label="Conversation preview"
      resizeLabel="Resize conversation preview"
      closeLabel="Close conversation preview"
      title={title || 'Conversation'}
      onClose={onClose}
      tools={
        <PanelTool label="Open full conversation" onClick={() => openConversation(conversationId)}>
          <Maximize2 />
        </PanelTool>
      }
    >
      {source && <div className="inbox-preview-source">{source}</div>}
      {status === 'loading' && (
        <p className="inbox-preview-note" role="status">
          <Spinner /> Loading conversation…
        </p>
      )}
      {status === 'error' && <ReadFailure isAlone text="Unable to load this conversation." />}
      {isReady && (
        <>
          <div className="inbox-preview-body" ref={list}>
            {messages.length === 0 && <p>No messages yet.</p>}
            {messages.map((message) => (
              <PreviewMessage
                key={message.id}
                message={message}
                onWikiLinkClick={onWikiLinkClick}
                onSuggestion={isPending || isReplied ? undefined : send}
              />
            ))}
          </div>
          {progress && (
            <p className="inbox-preview-status" role="status">
              {progress}
            </p>
          )}
          <PreviewComposer
            chatKey={chatKey}
            draft={draft}
            onDraftChange={writeDraft}
            onSend={send}
            isBusy={isPending}
            failure={failure}
          />
        </>
      )}
    </PreviewPanel>
  )
}

/** What happens to a reply until its answer is there. */
function progressOf({ isPending, isReplied, awaitsApproval }: ConversationPreviewState) {
  // Approval outranks the other two texts. With isPending false and isReplied true the result is
  // 'Still working…', and with both false there is no status line at all.
  if (!isPending && !isReplied) return null
  if (awaitsApproval) return 'Waiting for approval…'
  return isPending ? 'Sending follow-up…' : 'Still working…'
}
