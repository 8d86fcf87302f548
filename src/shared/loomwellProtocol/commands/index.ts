import { adminCalls } from './admin'
import { agentCalls } from './agents'
import { attachmentCalls } from './attachments'
import { authCalls } from './auth'
import type { CommandCalls } from './call'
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

/** What only reads among the commands that are more than one JSON call. */
const OTHER_READS = /^loomwell_(health$|fetch_|save_|print_)/

/** Whether pages of the workspace may show something else after a command. */
export function changesPages(command: string): boolean {
  const calls: CommandCalls = commandCalls
  const row = calls[command]
  return row ? !row.call.startsWith('GET') && !row.changesNoPage : !OTHER_READS.test(command)
}
