/*
 * Feeds the general chat composer from one side chat's store, draft and attachments, and turns
 * what it submits into a new question or a steering message. The draft lives under a key made from
 * the path, while the attachments belong to the chat itself. An accepted submit empties the draft
 * before the outcome of steering is known, and puts the text back if steering fails.
 */
import { withReturned } from '@shared/text/withReturned'
import { useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { messageText } from '@renderer/features/transcript'
import { ChatComposer } from '../composer/ChatComposer'
import type { ChatSubmitPayload } from '../composer/composerTypes'
import { useDraft } from '@renderer/services/drafts/useDraft'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { draftKeyOf } from './createScopedChats'
import type { ScopedChatSession } from './scopedChatTypes'

interface SideChatComposerProps {
  chat: ScopedChatSession
  path: string
  title: string
}

/** Asks about the document, or goes into the answer that is under way. */
export function SideChatComposer({ chat, path, title }: SideChatComposerProps) {
  const { attachments } = chat
  const chatKey = draftKeyOf(path)
  const [draft, writeDraft] = useDraft(chatKey)
  const files = useStore(attachments.store)
  const [steerError, setSteerError] = useState('')
  /** The field says why. */
  const [hasCommandFailed, setHasCommandFailed] = useState(false)
  // The selector returns a new object on each call, so the fields are compared one by one; by
  // identity, each result would count as a change.
  const { status, isStreaming, canSteer, connectionStatus, compactionState } = useStore(
    chat.store,
    useShallow(({ status, isStreaming, canSteer, connectionStatus, compactionState }) => ({
      status,
      isStreaming,
      canSteer,
      connectionStatus,
      compactionState,
    })),
  )

  /** Why something failed, unless a message of the transcript says it. */
  const untold = useStore(chat.store, ({ error, messages }) =>
    messages.length === 0 || messages.some((message) => messageText(message) === error)
      ? null
      : error,
  )

  async function submit({ prompt, attachments: sent, steer }: ChatSubmitPayload) {
    setSteerError('')
    // A refused question returns before the draft is touched, so its text and files stay in place.
    if (!steer && !chat.submit(prompt, sent)) return false
    // What was written meanwhile stays. All windows share the draft: nobody sends it from another one.
    writeDraft((now) => (now === draft ? '' : now))
    try {
      if (steer) await chat.steer(prompt, sent)
    } catch (failure) {
      // Here draft is still the text of the render that this submit came from, so it can be joined
      // with whatever has been typed since.
      writeDraft((now) => withReturned(draft, now))
      setSteerError(failureMessage(failure, 'Could not steer this response. Please try again.'))
      return false
    }
    // Takes away just the files that were listed at submit, by identity: with a and b sent and c
    // added meanwhile, c stays. A failed steer returns earlier and keeps them all.
    attachments.write(attachments.read().filter((file) => !files.includes(file)))
    return true
  }

  async function compact(instructions: string | null) {
    setHasCommandFailed(false)
    try {
      await chat.compact(instructions)
    } catch (failure) {
      // Hides the banner for the failed state, as the error thrown on from here is told at the
      // field.
      setHasCommandFailed(true)
      throw failure
    }
  }

  return (
    <>
      {connectionStatus?.state === 'reconnecting' && (
        <p className="side-chat-notice" role="status">
          Reconnecting…
        </p>
      )}
      {compactionState === 'failed' && !hasCommandFailed && (
        <ErrorBanner message="Compacting this conversation failed. You can try /compact again." />
      )}
      {[...new Set([steerError, untold])].map(
        (message) => message && <ErrorBanner key={message} message={message} />,
      )}
      <ChatComposer
        chatKey={chatKey}
        label={`Ask about ${title}`}
        placeholder="Ask about this document..."
        draft={draft}
        onDraftChange={(_key, text) => {
          setSteerError('')
          setHasCommandFailed(false)
          writeDraft(text)
        }}
        submitChat={submit}
        sendDisabled={status !== 'ready'}
        files={{ list: files, store: attachments }}
        turn={{ status: isStreaming ? 'streaming' : 'idle', canSteer }}
        commands={{ onCompact: compact }}
      />
    </>
  )
}
