/*
 * Lays out the chat page: a hidden heading, what stands above the field, the notes on errors and
 * connection, waiting approvals, and the composer. Two facts drawn from the active thread decide
 * the upper part: with messages it is the transcript, with a conversation not read yet it is the
 * loading state, and with neither the chat is new. A new chat that is not part of another page
 * also gets the greeting and starter prompts. A previewed prompt travels from those prompts
 * through state held here to the page's own composer, while a chosen one replaces the text of the
 * field.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { useStore } from 'zustand'
import { ChatHistoryLoading } from '@renderer/features/transcript'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { painted } from '@renderer/kit/lib/nextFrame'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { useWindowStatus } from '@renderer/services/workspace/windowStatus'
import { chatOnScreen } from '../approvals/approvedChats'
import { ChatApprovalsScope, PendingApprovals } from '../approvals/ChatApprovalsScope'
import { useComposerApproval } from '../approvals/useComposerApproval'
import { replaceComposerText } from '../composer/composerField'
import type { ComposerApproval } from '../composer/composerTypes'
import { ChatGreeting } from '../start/ChatGreeting'
import { StarterPrompts } from '../start/StarterPrompts'
import { activeChatTitle, activeThread } from '../threads/selectors'
import { useChats } from '../useChats'
import './Chat.css'
import { PageComposer } from './PageComposer'
import { UnreachableNote } from './UnreachableNote'
import { useChatFileDrop } from './useChatFileDrop'

/** A new chat needs no transcript, and with it nothing that draws Markdown. */
const ChatTranscript = lazyPage(async () => (await import('./PageTranscript')).PageTranscript)

/**
 * A field drawn through renderComposer gets the approval alone; the dropped files and the prompt
 * preview go to the page's own composer.
 */
export interface ChatProps {
  /** A part of another page, which has its own way to begin. */
  isEmbedded?: boolean
  /** Draws another field in place of the page's own. */
  renderComposer?: (approval: ComposerApproval) => ReactNode
}

/** A conversation with an agent, and the field to go on with it. */
export function Chat({ isEmbedded = false, renderComposer }: ChatProps) {
  const chat = useChats()
  const { error: windowError, isUnreachable } = useWindowStatus()
  const key = useStore(chat.store, (state) => activeThread(state).key)
  // Selected as a boolean so that the page is not drawn again for each message: going from 3
  // messages to 4 leaves it true.
  const hasMessages = useStore(chat.store, (state) => activeThread(state).messages.length > 0)
  // A conversation that exists but whose messages have not arrived. Without an id there is nothing
  // to read, so a new chat is not unread even though isRead may be false.
  const isUnread = useStore(chat.store, (state) => {
    const { conversationId, isRead, messages } = activeThread(state)
    return conversationId !== null && !isRead && messages.length === 0
  })
  // The thread's own error goes before that of the window. An empty string gives way too, as the
  // test is for truth and not for null.
  const error = useStore(chat.store, (state) => activeThread(state).error) || windowError
  // A running answer says itself that it waits for its connection.
  const isBusy = useStore(chat.store, (state) => activeThread(state).status === 'streaming')
  // A missing status counts as not connected, so the note about an unreachable service may then
  // show.
  const isConnected = useStore(
    chat.store,
    (state) => activeThread(state).connectionStatus?.state === 'connected',
  )
  const title = useStore(chat.store, activeChatTitle)
  const createdAt = useCurrentUser()?.created_at
  // Null means that no prompt is previewed.
  const [preview, setPreview] = useState<string | null>(null)
  const { isDragActive, dropHandlers, files } = useChatFileDrop(key)
  // An unread conversation is not new, which keeps the greeting from flashing up while its
  // messages load. An embedded new chat is new but no start: its heading says "New chat", yet it
  // has neither greeting nor prompts.
  const isNew = !hasMessages && !isUnread
  const isStart = isNew && !isEmbedded

  // Coming back to the window fetches what happened meanwhile. The same function is added and
  // removed, so a change of chat leaves no listener behind for the old one.
  useEffect(() => {
    const catchUp = () => void chat.catchUp()
    window.addEventListener('focus', catchUp)
    return () => window.removeEventListener('focus', catchUp)
  }, [chat])

  // Waits for the first paint, so that loading the transcript's code does not compete with showing
  // the page.
  useEffect(() => {
    painted()
      .then(ChatTranscript.preload)
      .catch(() => {
        // Loaded again with the first message, where a failure has its place.
      })
  }, [])

  // The useMemo among the props below is a hook like those above: an early return before this
  // point, or a condition around it, would change the order of hooks. It hands the approvals scope
  // the same object until the chat changes.
  return (
    <div
      className={classNames(
        'chat-page',
        isStart && 'chat-page--empty',
        isDragActive && 'chat-page--drag-active',
      )}
      {...dropHandlers}
    >
      {isDragActive && (
        <div className="chat-drop" aria-hidden="true">
          Drop files to attach them to chat
        </div>
      )}
      <h1 className="visually-hidden">{title || (isNew ? 'New chat' : 'Chat')}</h1>
      <ChatApprovalsScope chat={useMemo(() => chatOnScreen(chat), [chat])}>
        {isStart && <ChatGreeting />}
        {hasMessages && <ChatTranscript chatKey={key} />}
        {!hasMessages && isUnread && !error && <ChatHistoryLoading />}
        <div className="bottom-composer">
          {error && (
            <ErrorBanner message={error}>
              {isUnread && (
                <Button variant="link" onClick={() => void chat.retryOpening()}>
                  Retry
                </Button>
              )}
            </ErrorBanner>
          )}
          {isUnreachable && !isConnected && (
            <UnreachableNote isToldElsewhere={isBusy || Boolean(error)} />
          )}
          <PendingApprovals />
          {renderComposer ? (
            <OtherComposer render={renderComposer} />
          ) : (
            <PageComposer
              {...files}
              previewPrompt={isStart ? preview : null}
              onPreviewEnd={() => setPreview(null)}
            />
          )}
        </div>
        {isStart && (
          <div className="chat-start-prompts">
            <StarterPrompts
              key={`${key} ${createdAt}`}
              userCreatedAt={createdAt}
              onPreview={setPreview}
              onChoose={(prompt) => {
                // React would otherwise hold this update back until the handler ends, and the text
                // would be replaced in a field still drawn with the preview.
                flushSync(() => setPreview(null))
                replaceComposerText(prompt)
              }}
            />
          </div>
        )}
      </ChatApprovalsScope>
    </div>
  )
}

/**
 * A component of its own because it calls a hook: Chat draws it under a condition, where it could
 * not call useComposerApproval itself.
 */
const OtherComposer = ({ render }: { render: NonNullable<ChatProps['renderComposer']> }) =>
  render(useComposerApproval())
