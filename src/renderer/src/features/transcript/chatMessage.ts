import type { JsonRecord } from '@shared/json/records'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { StoredTurnPresentation } from '@renderer/services/loomwell/chatConversation'
import type { FileChange } from './activities/fileChange'
import type { LiveActivity, ReadActivity } from './activities/liveActivity'
import type {
  ConnectorConnectionRequest,
  DocumentVersionRestoreRequest,
  NotificationSent,
  ScheduleChange,
} from './activities/turnOutcomes'
import type { CitationSource } from '@renderer/features/markdown'
import type { TurnWorkItem } from './turnWork/records'

/** Which placeholder search card a message shows while its turn has not started yet. */
export type SearchScene = 'portfolio' | 'portfolio-meeting' | 'investor-meeting'

/** `searching`: submitted, the stream has not started. Absent once answer text shows. */
export type LiveMessageState = 'searching' | 'working' | 'waiting'

export type LiveTurnPhase = 'thinking' | 'responding'

/** Reasoning followed by answer text; a new round opens when reasoning resumes after an activity. */
export interface ThinkingRound {
  thinking: string
  answer: string
}

/** What a message came from, when no person typed it. */
export type OriginRef =
  | { workflowRunId: string; workflowId: string; title: string; versionNumber: unknown }
  | { scheduleId: string; title: string }

/** An image that an agent found; members beyond these are kept as stored. */
export interface ImageResult extends JsonRecord {
  id: string
  thumbnailUrl: string
  attachUrl: string
  sourceUrl: string
  photographer: string
  /** 0 when unknown, as is the height. */
  width: number
  height: number
}

/** One entry of a transcript. */
export interface ChatMessage {
  /** The server's id, or a local form such as "pending-…" until the server has stored the message. */
  id: string
  turnId?: string | null
  role: 'user' | 'assistant' | 'system'
  text: string
  inputKind?: 'voice' | 'text'
  origin?: string | null
  originRef?: OriginRef | null
  quickActions?: readonly string[]
  quickActionsStatus?: string | null
  completionStatus?: string
  createdAt?: string
  statusNote?: string
  attachments?: readonly ChatAttachment[]
  scene?: SearchScene
  sources?: readonly CitationSource[]
  fileReadCount?: number
  readActivities?: readonly ReadActivity[]
  fileChanges?: readonly FileChange[]
  liveActivities?: readonly LiveActivity[]
  notificationSents?: readonly NotificationSent[]
  scheduleChanges?: readonly ScheduleChange[]
  documentVersionRestoreRequests?: readonly DocumentVersionRestoreRequest[]
  connectorConnectionRequests?: readonly ConnectorConnectionRequest[]
  generatedDocuments?: readonly JsonRecord[]
  imageResults?: readonly ImageResult[]
  feedback?: 'up' | 'down' | null
  forksSupported?: boolean
  checkpointForksSupported?: boolean
  turnPresentation?: StoredTurnPresentation

  // Only while a turn runs
  state?: LiveMessageState
  workStartedAtMs?: number
  workStoppedAtMs?: number
  currentPhase?: LiveTurnPhase
  thinkingText?: string
  thinkingRounds?: readonly ThinkingRound[]
  liveWorkItems?: readonly TurnWorkItem[]
  /** The activity of the status line. */
  liveActivity?: LiveActivity
  approvalProposalIds?: readonly string[]
  approvalRefreshSequence?: number

  // Only on the bubble of a steering message
  /** How many rounds the answer had when the user steered. */
  steerAfterRound?: number
  /** The last piece of work at that moment, with the length of its text. */
  steerAfterWork?: { id: string; textLength?: number } | null
  steerAccepted?: boolean
}
