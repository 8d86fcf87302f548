import type { ConnectPreparedResult, LocalBridgeConnectionStatus } from '@shared/bridge'
import type { ComposerAttachment } from '@renderer/features/transcript'
import type { Pressable } from '@renderer/kit/controls/pressable'
import type { ApproveMode, ReasoningEffort } from '@renderer/services/chatStream'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { Update } from '../threads/chatSessionTypes'
import type { ChatThreadStatus, QueuedMessage } from '../threads/chatThread'
import type { AttachmentStore } from './attachments/attachmentStores'

export type { ApproveMode }

/** What a composer hands to whoever sends it. */
export interface ChatSubmitPayload {
  prompt: string
  attachments: readonly ChatAttachment[]
  /** Goes to the running turn instead of waiting for its end. */
  steer: boolean
  approveMode: ApproveMode
  reasoningEffort: ReasoningEffort
  companyWideSearch: boolean
}

/** Files that were dropped somewhere else on the page. */
export interface DroppedFileBatch {
  id: string
  /** The chat that was on screen then. */
  chatKey: string
  files: readonly File[]
}

export interface ComposerFiles {
  list: readonly ComposerAttachment[]
  /** Where the list is kept: uploads report there, also while another chat is on screen. */
  store: AttachmentStore
  dropped?: DroppedFileBatch | null
  onDroppedTaken?: (batchId: string) => void
}

/** What runs in the conversation, and what waits for it. */
export interface ComposerTurn {
  status: ChatThreadStatus
  /** Without one, whatever is written meanwhile goes to the running turn. */
  queue?: readonly QueuedMessage[]
  /** The running turn takes messages now. */
  canSteer: boolean
  /** Nothing is heard of the running turn for now. */
  isReconnecting?: boolean
  /** Absent where it is offered in another place. */
  onStop?: () => void
  onSendQueued?: () => void
  onSteerQueued?: (id: string) => void
  onRemoveQueued?: (id: string) => void
}

/** What slash commands do here. A command without its function says that it is not available. */
interface ComposerCommands {
  thinkingVisible?: boolean
  onToggleThinking?: () => void
  /** Null without instructions. Its failure is worded for the person. */
  onCompact?: (instructions: string | null) => Promise<unknown>
}

export interface ComposerApproval extends Pressable {
  mode: ApproveMode
  /** Why "Auto approve" cannot be chosen; null when it can. */
  autoApproveUnavailable?: string | null
  /** Fails when the mode was not applied. */
  onChange?: (mode: ApproveMode) => Promise<unknown>
}

export interface ComposerReasoning {
  effort: ReasoningEffort
  /** The deployment has not said yet what it allows. Nothing is sent before. */
  pending?: boolean
  onChange: (effort: ReasoningEffort) => void
}

export interface ComposerGlobalSearch {
  isOn: boolean
  /** The conversation has begun with it, or without it. */
  isLocked: boolean
  onChange: (isOn: boolean) => void
}

export interface ComposerLocalFolder {
  conversationId: string | null
  hasMessages: boolean
  /** A setup runs. Nothing is sent before its end. */
  pending: boolean
  connection: LocalBridgeConnectionStatus | null
  onConnectionChange: (
    conversationId: string,
    connection: LocalBridgeConnectionStatus | null,
  ) => void
  /** With a saved folder, or with one that the person picks. Null when the person picks none. */
  onSetup: (shortcutId?: string) => Promise<ConnectPreparedResult | null>
}

/** The field for messages of every chat. What is left out is not offered there. */
export interface ChatComposerProps {
  /** Every change names the chat that it belongs to. */
  chatKey: string
  draft: string
  onDraftChange: (chatKey: string, draft: Update<string>) => void
  /** Returns whether the message was taken. Whoever takes it empties the draft. */
  submitChat: (payload: ChatSubmitPayload) => boolean | Promise<boolean>
  sendDisabled?: boolean
  /** What the field is called, and what it says while it is empty. */
  label?: string
  placeholder?: string
  /** Shown in place of the draft, which stays. */
  previewPrompt?: string | null
  /** Somebody goes on writing. */
  onPreviewEnd?: () => void
  onOpenDictationSettings?: () => void
  files?: ComposerFiles
  turn?: ComposerTurn
  commands?: ComposerCommands
  approval?: ComposerApproval
  reasoning?: ComposerReasoning
  globalSearch?: ComposerGlobalSearch
  localFolder?: ComposerLocalFolder
}
