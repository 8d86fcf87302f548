/** A conversation as lists show it. */
export interface ConversationSummary {
  id: string
  /** Null outside every project. */
  project_id: string | null
  title: string
  created_at: string
  updated_at: string
  /** "idle", "pending", "in_progress" and others; absent on older deployments. */
  compaction_state?: string | null
  /** Marks a conversation with the calendar agent. */
  calendar_context?: { version: number } | null
  /** Whether the deployment can fork it. */
  forks_supported?: boolean
}
