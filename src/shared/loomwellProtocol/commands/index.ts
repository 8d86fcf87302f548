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

export type CallName = keyof typeof commandCalls

/** Commands that are more than one JSON call: `src/main/loomwellClient/commands` carries them out. */
export type OtherCommandName =
  | 'loomwell_health'
  | 'loomwell_create_file_drop'
  | 'loomwell_chat_attachment_upload'
  | 'loomwell_chat_attachment_upload_direct'
  | 'loomwell_email_draft_attachment_upload'
  | 'loomwell_document_image_upload'
  | 'loomwell_fetch_knowledge_asset_blob'
  | 'loomwell_fetch_knowledge_asset_blob_for_download'
  | 'loomwell_fetch_knowledge_asset_blob_by_id'

/** Commands that the program answers itself: `src/main/ipc/mainCommands.ts`. */
export type MainCommandName =
  | 'loomwell_set_base_url'
  | 'loomwell_auth_store_refresh_token'
  | 'loomwell_auth_read_refresh_token'
  | 'loomwell_auth_clear_refresh_token'
  | 'loomwell_auth_google_desktop_login'
  | 'loomwell_auth_microsoft_desktop_login'
  | 'loomwell_google_integration_desktop_connect'
  | 'loomwell_microsoft_integration_desktop_connect'
  | 'loomwell_workspace_app_oauth_desktop_connect'
  | 'loomwell_mcp_desktop_connect'
  | 'loomwell_can_picture_be_drawn'
  | 'loomwell_fetch_refused_picture'
  | 'loomwell_save_text_file'
  | 'loomwell_save_binary_file'
  | 'loomwell_print_document'
  | 'loomwell_save_main_window_state'
  | 'loomwell_restore_main_window_state'
  | 'loomwell_set_main_window_state_persistence'

/** Whatever a page can run by name. */
export type CommandName = CallName | OtherCommandName | MainCommandName

/** What only reads among the commands that are more than one JSON call. */
const OTHER_READS = /^loomwell_(health$|fetch_|save_|print_)/

/** Whether pages of the workspace may show something else after a command. */
export function changesPages(command: CommandName): boolean {
  const calls: CommandCalls = commandCalls
  const row = calls[command]
  return row ? !row.call.startsWith('GET') && !row.changesNoPage : !OTHER_READS.test(command)
}
