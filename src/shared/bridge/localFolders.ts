export interface SavedFolder {
  id: string
  name: string
  path: string
}

export interface ConnectPreparedRequest {
  conversationId: string
  /** A saved folder to use instead of asking for one. */
  shortcutId?: string
  pendingTitle?: string
  projectId: string | null
  companyWideSearch: boolean
  approveMode: string
}

export interface LocalBridgeConnectionStatus {
  id: string
  conversation_id: string
  host_id: string
  folder_handle_id: string
  device_name: string
  folder_name: string
  protocol_version: 2
  active: boolean
  expires_at: string
}

export interface PreparedConversation {
  id: string
  title: string
  project_id: string | null
  company_wide_search: boolean
  approve_mode: string
}

export interface ConnectPreparedResult {
  conversation: PreparedConversation | null
  connection: LocalBridgeConnectionStatus | null
  shortcut: SavedFolder | null
  /** What to tell the user; null when the folder is connected. */
  error: string | null
}
