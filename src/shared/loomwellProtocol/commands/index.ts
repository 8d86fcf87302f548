import { adminCalls } from './admin'
import { agentCalls } from './agents'
import { attachmentCalls } from './attachments'
import { authCalls } from './auth'
import { chatCalls } from './chat'
import { documentCalls } from './documents'
import { integrationCalls } from './integrations'
import { knowledgeCalls } from './knowledge'
import { notificationCalls, scheduleCalls } from './notifications'

export { readyAttachment } from './attachments'
export {
  commandRequest,
  nonBlank,
  nonEmptyText,
  nothing,
  requiredText,
  trueOnly,
  unlessEmpty,
  type CommandCall,
  type CommandCalls,
} from './call'

/** Every command that is one JSON call, by its name. */
export const commandCalls = {
  ...authCalls,
  ...documentCalls,
  ...knowledgeCalls,
  ...chatCalls,
  ...attachmentCalls,
  ...agentCalls,
  ...integrationCalls,
  ...adminCalls,
  ...notificationCalls,
  ...scheduleCalls,
}

export type CommandName = keyof typeof commandCalls
