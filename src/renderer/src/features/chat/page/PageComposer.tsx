/*
 * Joins the active thread of the chat store to the composer, which gets its state and its actions
 * as props. The thread is cut down to what the field needs and compared field by field, so new
 * answer text does not reach it. Two hooks add what needs more thought: the choice to search
 * everywhere, which may hold back sending, and the local folder with its connections by
 * conversation. Actions on the draft, the queue and the settings of a thread go back to the store
 * under that thread's key.
 */
import type { LocalBridgeConnectionStatus } from '@shared/bridge'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useFilesSearch } from '@renderer/features/documents'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useComposerApproval } from '../approvals/useComposerApproval'
import { threadAttachments } from '../composer/attachments/attachmentStores'
import { ChatComposer } from '../composer/ChatComposer'
import type {
  ChatComposerProps,
  ChatSubmitPayload,
  ComposerFiles,
  ComposerGlobalSearch,
  ComposerLocalFolder,
} from '../composer/composerTypes'
import { activeThread } from '../threads/selectors'
import { thinkingVisibility, toggleThinking } from '../thinkingVisibility'
import { useChats, useReasoningEffort } from '../useChats'

type PageComposerProps = Pick<ComposerFiles, 'dropped' | 'onDroppedTaken'> &
  Pick<ChatComposerProps, 'previewPrompt' | 'onPreviewEnd'>

/** Writes to the chat on screen. Nothing here is drawn again while an answer grows. */
export function PageComposer({ previewPrompt, onPreviewEnd, ...dropping }: PageComposerProps) {
  const chat = useChats()
  const { openSettings } = useSettingsNavigation()
  // The selector builds a new object each time, and useShallow keeps the old one while its fields
  // are equal. Returning messages here would bring every change of the answer back to the field.
  const thread = useStore(
    chat.store,
    useShallow((state) => {
      // Only one fact of the connection is passed on, so other changes in its status do not redraw
      // the composer.
      const { connectionStatus, ...thread } = activeThread(state)
      const { key, draft, attachments, status, queuedMessages, approveMode } = thread
      const isReconnecting = connectionStatus?.state === 'reconnecting'
      // Steering is withheld while the connection is being restored, even if the thread allows it.
      const canSteer = thread.canSteer && !isReconnecting
      const turn = { status, queuedMessages, canSteer, isReconnecting }
      return { key, draft, attachments, approveMode, ...turn }
    }),
  )
  const { key, approveMode } = thread
  const reasoning = useReasoningEffort()
  const { reasoningEffort, reasoningCapabilitiesPending } = useStore(reasoning.store)
  // Bound to the key, so another thread brings its own attachment store and the same thread keeps
  // the one it has.
  const store = useMemo(() => threadAttachments(chat, key), [chat, key])
  const globalSearch = useGlobalSearch()

  // Prompt and attachments come from the composer at the moment of sending; key and approval mode
  // come from the thread as it was last drawn.
  const submit = ({ prompt, attachments, steer, companyWideSearch }: ChatSubmitPayload) =>
    chat.submitChat({
      text: prompt,
      attachments,
      key,
      isFromComposer: true,
      steers: steer,
      approveMode,
      companyWideSearch,
    })

  return (
    <ChatComposer
      chatKey={key}
      draft={thread.draft}
      onDraftChange={chat.setComposerDraft}
      submitChat={submit}
      onOpenDictationSettings={() => openSettings('speech')}
      previewPrompt={previewPrompt}
      onPreviewEnd={onPreviewEnd}
      files={{ ...dropping, list: thread.attachments, store }}
      turn={{
        status: thread.status,
        queue: thread.queuedMessages,
        canSteer: thread.canSteer,
        isReconnecting: thread.isReconnecting,
        onStop: () => void chat.stopChatGeneration(),
        // The queue actions name the thread whose queue is on screen, whereas stopping above names
        // none.
        onSendQueued: () => chat.sendQueuedMessages(key),
        onSteerQueued: (id) => chat.steerQueuedMessage(key, id),
        onRemoveQueued: (id) => chat.removeQueuedMessage(key, id),
      }}
      commands={{
        thinkingVisible: useStore(thinkingVisibility),
        onToggleThinking: toggleThinking,
        onCompact: chat.compactActiveConversation,
      }}
      reasoning={{
        effort: reasoningEffort,
        pending: reasoningCapabilitiesPending,
        onChange: reasoning.setReasoningEffort,
      }}
      approval={useComposerApproval()}
      globalSearch={globalSearch.control}
      sendDisabled={globalSearch.isUncertain}
      localFolder={useLocalFolder()}
    />
  )
}

interface GlobalSearchChoice {
  /** Undefined where the deployment does not let this person search everywhere. */
  control?: ComposerGlobalSearch
  /** A chat keeps for good what it begins with, so it does not begin before that is certain. */
  isUncertain: boolean
}

/**
 * Follows the choice through three states before the chat begins. On while availability is
 * pending, sending waits; once available, the control appears and sending is free; once known to
 * be unavailable, the choice is taken back.
 */
function useGlobalSearch(): GlobalSearchChoice {
  const chat = useChats()
  const { filesCompanyWideSearchAvailable: isAvailable, isAvailabilityPending: isPending } =
    useFilesSearch()
  const key = useStore(chat.store, (state) => activeThread(state).key)
  const isOn = useStore(chat.store, (state) => activeThread(state).companyWideSearch)
  const hasBegun = useStore(chat.store, (state) => activeThread(state).conversationId !== null)
  const isPreparing = useStore(chat.localFolderSetups, (setups) => setups.has(key))
  // A pending answer is no refusal, and a conversation that has begun keeps its choice whatever
  // the availability.
  const isRefused = isOn && !hasBegun && !isAvailable && !isPending
  // Clearing the choice makes isRefused false again, so the effect does not repeat itself.
  useEffect(() => {
    if (isRefused) chat.setCompanyWideSearch(key, false)
  }, [chat, key, isRefused])

  const onChange = (chosen: boolean) => chat.setCompanyWideSearch(key, chosen)
  // The control is locked from the moment a folder is being set up, since that setup already
  // carries the choice with it.
  return {
    control: isAvailable ? { isOn, isLocked: hasBegun || isPreparing, onChange } : undefined,
    isUncertain: isOn && !hasBegun && isPending,
  }
}

/**
 * Gives the composer the folder state of the active chat and the way to set one up.
 */
function useLocalFolder(): ComposerLocalFolder {
  const chat = useChats()
  const { key, conversationId, approveMode, companyWideSearch, hasMessages } = useStore(
    chat.store,
    useShallow((state) => {
      const { key, conversationId, approveMode, companyWideSearch, messages } = activeThread(state)
      const hasMessages = messages.length > 0
      return { key, conversationId, approveMode, companyWideSearch, hasMessages }
    }),
  )
  const { filesCompanyWideSearchAvailable: isAvailable } = useFilesSearch()
  // By conversation id, so going to another chat and back finds its connection again. Null is
  // recorded where there is none; it and a missing entry both reach the composer as null.
  const [connections, setConnections] = useState<
    ReadonlyMap<string, LocalBridgeConnectionStatus | null>
  >(new Map())
  // Copies the map, because React ignores an update that returns the same object. Building on the
  // current state also lets the callback keep its identity and not lose reports that come close
  // together.
  const onConnectionChange = useCallback(
    (id: string, connection: LocalBridgeConnectionStatus | null) =>
      setConnections((now) => new Map(now).set(id, connection)),
    [],
  )
  return {
    conversationId,
    hasMessages,
    onConnectionChange,
    pending: useStore(chat.localFolderSetups, (setups) => setups.has(key)),
    connection: (conversationId && connections.get(conversationId)) || null,
    // The choice to search everywhere goes along only where it is available, as the setup may
    // bring the conversation into being.
    async onSetup(shortcutId) {
      const result = await chat.setupLocalFolder(key, {
        approveMode,
        companyWideSearch: companyWideSearch && isAvailable,
        shortcutId,
      })
      // Another folder of the same chat, or none any more, is shown at once, not with the next look at its state.
      const id = result?.connection?.conversation_id ?? result?.conversation?.id
      // The connection's id goes first, then that of the conversation. A conversation without a
      // connection records null and so clears an earlier folder; a result with neither changes
      // nothing.
      if (id) onConnectionChange(id, result?.connection ?? null)
      return result
    },
  }
}
