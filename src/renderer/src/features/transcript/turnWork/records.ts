import type { FileChange } from '../activities/fileChange'
import type { LiveActivity } from '../activities/liveActivity'
import type { StreamedText } from '../streamedText'

export type TurnLifecycle = 'accepted' | 'running' | 'waiting' | 'succeeded' | 'failed' | 'stopped'

export type TurnFailureKind =
  | 'provider_error'
  | 'validation_error'
  | 'authorization_error'
  | 'approval_denied'
  | 'cancelled'
  | 'timed_out'
  | 'internal_error'
  | 'external_uncertain'

export type TurnWorkItemKind =
  | 'reasoning_summary'
  | 'assistant_text'
  | 'activity'
  | 'retry_status'
  | 'status'
  | 'steering'

/** How a piece of answer text is classed. */
export type WorkDisplayState = 'final' | 'preamble' | 'pending'

/** One unit of a turn's work. */
export interface TurnWorkItem {
  id: string
  /** From 1; gaps are allowed. */
  sequence: number
  attempt: number
  round: number
  kind: TurnWorkItemKind
  text?: string
  /** In place of the text while the agent still writes it. */
  growing?: StreamedText
  /** Only on `assistant_text`. */
  displayState?: WorkDisplayState
  /** Names the tool call whose later reports update this item. */
  idempotencyKey?: string
  /** Only on `activity`, as are the file changes. */
  activity?: LiveActivity
  fileChanges?: readonly FileChange[]
  createdAt?: string
  createdAtMs?: number
  /** Only on `retry_status`, as is the status. */
  retryAfterSeconds?: number
  retryStatus?: 'retrying' | 'waiting'
}

export interface TurnWorkRound {
  round: number
  items: readonly TurnWorkItem[]
}

interface WorkflowDraft {
  workflow_id: string
  title: string
  action: 'created' | 'edited'
  issue_count: number
}

/** A workflow that a turn drafted or edited, with its members named as the deployment names them. */
export type WorkflowOutput =
  | { availability: 'unavailable'; workflow_id: string; binding_id: string }
  | (WorkflowDraft & { availability: 'draft'; validation_state: 'validated' | 'invalid' })
  | (WorkflowDraft & {
      availability: 'available'
      validation_state: 'validated' | 'invalid' | 'pending' | 'error' | 'missing'
      binding_id: string
      document_id: string
      source_path: string
      observed_revision: string
    })

/** A turn as the deployment presents it. */
export interface TurnPresentationRecord {
  presentationId: string
  presentationKind: 'executed' | 'copied' | null
  generationId: string | null
  agenticTurnId: string | null
  chatTurnId: string | null
  conversationId: string | null
  userMessageId: string | null
  assistantMessageId: string | null
  lifecycle: TurnLifecycle
  executionStartedAt: string | null
  terminalAt: string | null
  activeDurationMs: number | null
  latestWorkSequence: number
  lastRound: number | null
  failureKind: TurnFailureKind | null
  finalAnswerClassification: WorkDisplayState | null
  stableWorkItemId: string | null
  idempotencyKey: string | null
  finalAnswerText: string | null
  workflowOutputs: readonly WorkflowOutput[]
}

/** What an agent did during one turn. */
export interface TurnWorkHistory {
  presentation: TurnPresentationRecord | null
  /** In order of sequence. */
  items: readonly TurnWorkItem[]
}
