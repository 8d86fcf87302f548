interface CalendarSource {
  id: string
  user_id: string
  provider: 'google' | 'microsoft'
  name: string
  selected: boolean
  stale: boolean
  error: string | null
  last_synced_at: string | null
}

export interface CalendarEvent {
  id: string
  source_id: string
  title: string
  start_at: string
  end_at: string
  status: 'active' | 'cancelled'
  all_day: boolean
  start_date?: string
  /** The day after the last one. */
  end_date?: string
  timezone: string
  location?: string
  description?: string
  join_url?: string
  attendees: { name: string; email: string; response: string }[]
}

export interface CalendarData {
  sources: CalendarSource[]
  events: CalendarEvent[]
  /** The most that one answer lists, of either. Tests lower it to have several pages. */
  pageSize: number
}
