/** Names of the icons that rows and cards can show; the transcript draws them. */
export type ActivityIconKey =
  | 'bell'
  | 'bot'
  | 'calendar'
  | 'clock'
  | 'computer'
  | 'deleted'
  | 'folder'
  | 'globe'
  | 'history'
  | 'image'
  | 'person'
  | 'read'
  | 'search'
  | 'skill'
  | 'workflow'
  | 'write'
  | 'zap'
  | 'gmail'
  | 'google'
  | 'googleCalendar'
  | 'googleDocs'
  | 'googleDrive'
  | 'googleSheets'
  | 'loomwell'
  | 'microsoft'
  | 'notion'
  | 'outlook'
  | 'pexels'
  | 'sharepoint'
  | 'slack'

/** The wording of one activity row. */
export interface ToolCallActivityCopy {
  iconKey: ActivityIconKey
  /** Drawn in bold before the label. */
  prefix?: string
  label: string
  /** Without a prefix, the label itself is drawn in bold. */
  emphasis?: true
  /** A shell command, drawn in a block below the label. */
  command?: string
  /** The rule that worded the row; rows of one rule and text are shown once. */
  matchedBy?: string
}

/** What a tool does, as it is worded while it runs and once it is done. */
export interface ToolPhases {
  running: string
  completed: string
}
