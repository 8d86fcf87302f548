/*
 * Makes one provider and hook pair for each thing the chat screens share: threads, projects,
 * reasoning effort, attachments and approvals. A component inside a provider reads the value with
 * the hook of the same pair, so nobody passes these controllers through props. The text given to
 * each pair names its value.
 */
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { ChatApprovals } from './approvals/createChatApprovals'
import type { AttachmentQueue } from './composer/attachments/createAttachmentQueue'
import type { ReasoningEffortController } from './reasoningEffort'
import type { ChatProjectController, ChatThreadController } from './threads/chatSessionTypes'

/** The chats of the window: their threads, and the list of conversations. */
export const [ChatsProvider, useChats] = providedValue<ChatThreadController>('the chats')

export const [ChatProjectsProvider, useChatProjects] =
  providedValue<ChatProjectController>('the projects of chats')

export const [ReasoningEffortProvider, useReasoningEffort] =
  providedValue<ReasoningEffortController>('the reasoning effort')

export const [AttachmentQueueProvider, useAttachmentQueue] = providedValue<AttachmentQueue>(
  'the files on their way to the deployment',
)

export const [ChatApprovalsProvider, useChatApprovals] =
  providedValue<ChatApprovals>('the approvals of chats')
