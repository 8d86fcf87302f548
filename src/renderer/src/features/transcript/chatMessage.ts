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

/** One entry of a transcript. */
export type ChatMessage = StoredMessage | SentMessage | LiveAnswer

/** What a turn has left behind besides its answer. */
export interface TurnOutcomes {
  fileReadCount?: number
  readActivities?: readonly ReadActivity[]
  fileChanges?: readonly FileChange[]
  liveActivities?: readonly LiveActivity[]
  notificationSents?: readonly NotificationSent[]
  scheduleChanges?: readonly ScheduleChange[]
  documentVersionRestoreRequests?: readonly DocumentVersionRestoreRequest[]
  connectorConnectionRequests?: readonly ConnectorConnectionRequest[]
  /** The changes that it asked a person to allow. */
  approvalProposalIds?: readonly string[]
}

/** A message as the deployment keeps it, under the deployment's id. */
export interface StoredMessage extends TurnOutcomes {
  kind: 'stored'
  id: string
  role: 'user' | 'assistant' | 'system'
  text: string
  turnId: string | null
  inputKind: 'voice' | 'text'
  /** What produced it, when no person typed it, such as "schedule" or "workflow_result". */
  origin: string | null
  originRef: OriginRef | null
  quickActions: readonly string[]
  quickActionsStatus: string | null
  completionStatus?: string
  createdAt?: string
  statusNote?: string
  attachments?: readonly ChatAttachment[]
  sources?: readonly CitationSource[]
  generatedDocuments?: readonly JsonRecord[]
  imageResults?: readonly ImageResult[]
  feedback?: 'up' | 'down' | null
  forksSupported?: boolean
  checkpointForksSupported?: boolean
  turnPresentation?: StoredTurnPresentation
}

/** A question of this window that the transcript of the deployment does not hold yet. */
export interface SentMessage {
  kind: 'sent'
  /** Also its idempotency key: sent again under this name, it counts once. */
  id: string
  role: 'user'
  text: string
  attachments?: readonly ChatAttachment[]
  /** What the new chat is to be called that begins with it. */
  title?: string
  sentAtMs: number
  /** It was to begin a chat. Another message may have begun the one where it stands. */
  isFirst?: boolean
  /** The deployment has it: the next reading of the conversation brings it. */
  isAccepted: boolean
  /** Whoever sent it keeps it and sends it again: it never comes back as a draft. */
  isKeptBySender?: boolean
}

/**
 * - searching: the deployment has not taken the turn up yet
 * - waiting: for a person, another agent or a command on this computer
 * - stopping: a person has stopped it, and the deployment has not agreed yet
 * - unread: it goes on or has ended out of sight, and the answer is read as soon as possible
 * - stopped, failed: over; what is shown may be less than what the deployment kept
 * - unstored: over and complete, but the deployment does not show its own copy yet
 */
type LiveAnswerState =
  | 'searching'
  | 'working'
  | 'waiting'
  | 'stopping'
  | 'unread'
  | 'stopped'
  | 'failed'
  | 'unstored'

export type TurnWait = 'approval' | 'agents' | 'computer'

export type LiveTurnPhase = 'thinking' | 'responding'

/** Which placeholder search card stands in for an answer while its turn has not started yet. */
export type SearchScene = 'portfolio' | 'portfolio-meeting' | 'investor-meeting'

/** The answer of a turn that this window follows, until the stored one takes its place. */
export interface LiveAnswer extends TurnOutcomes {
  kind: 'live'
  /** That of the stored answer which it replaces, if there is one. */
  id: string
  role: 'assistant'
  turnId: string | null
  state: LiveAnswerState
  /** Only while it is waiting. */
  waitsFor?: TurnWait
  /** What the turn waits for, why it begins anew or what went wrong, as a sentence. */
  statusNote?: string
  scene: SearchScene
  currentPhase?: LiveTurnPhase
  workStartedAtMs: number
  workStoppedAtMs?: number
  /** Everything that the agent has written and done so far, the answer included. */
  liveWorkItems: readonly TurnWorkItem[]
  /** The activity of the status line. */
  liveActivity?: LiveActivity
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
