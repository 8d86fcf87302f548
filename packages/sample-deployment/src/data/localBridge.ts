/** A folder on somebody's computer that one conversation may use while the computer keeps it up. */
export interface LocalConnection {
  id: string
  conversation_id: string
  host_id: string
  folder_handle_id: string
  device_name: string
  folder_name: string
  protocol_version: 2
  active: boolean
  expires_at: string
  /** Known to the computer that connected the folder, and to nobody else. */
  host_token: string
}
