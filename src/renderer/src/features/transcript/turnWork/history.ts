/*
 * Turns a raw presentation of a turn into a `TurnPresentationRecord` and picks the final answer
 * from that record and the turn's work items. A presentation is refused if it is no record or has
 * no id; other members that do not fit become null or a default. Members are looked up under
 * several names, the snake_case one first, and a later name counts only if the earlier ones are
 * null or undefined.
 */
import { isRecord, type JsonRecord } from '@shared/json/records'
import {
  integerField,
  nullableString,
  safeText,
  safeTimestamp,
  stringField,
} from '../activities/values'
import { isDurationMs } from './duration'
import { normalizeFailureKind } from './failure'
import { normalizeDisplayState } from './items'
import { isTerminalLifecycle, normalizeLifecycle } from './lifecycle'
import type { TurnPresentationRecord, TurnWorkHistory, TurnWorkItem } from './records'
import { normalizeWorkflowOutputs } from './workflowOutputs'

function presentationKind(value: unknown): TurnPresentationRecord['presentationKind'] {
  const kind = stringField(value).toLowerCase()
  return kind === 'executed' || kind === 'copied' ? kind : null
}

function presentationTimes(source: JsonRecord) {
  const lifecycle = normalizeLifecycle(source.lifecycle ?? source.status)
  const executionStartedAt = safeTimestamp(
    source.execution_started_at ?? source.executionStartedAt ?? source.started_at,
  )
  const terminalAt = safeTimestamp(source.terminal_at ?? source.terminalAt ?? source.finished_at)
  // A value that is no safe integer, such as the string `1500`, becomes null, and the duration is
  // then derived from the two times.
  const duration = source.active_duration_ms ?? source.activeDurationMs
  // A turn that is over but has no end time takes its start as the end, so its duration comes out
  // as 0 and not as unknown.
  return {
    lifecycle,
    executionStartedAt,
    terminalAt: terminalAt ?? (isTerminalLifecycle(lifecycle) ? executionStartedAt : null),
    activeDurationMs: isDurationMs(duration) ? duration : null,
  }
}

export function normalizeTurnPresentation(source: unknown): TurnPresentationRecord | null {
  if (!isRecord(source)) return null
  const presentationId = stringField(source.presentation_id ?? source.presentationId ?? source.id)
  if (!presentationId) return null
  // An absent round stays null, because 0 is a round of its own.
  const lastRound = integerField(source.last_round ?? source.lastRound)
  // Absence has to be told apart here, since `normalizeDisplayState` would make `pending` of it.
  const classification = source.final_answer_classification ?? source.finalAnswerClassification
  return {
    presentationId,
    presentationKind: presentationKind(source.presentation_kind ?? source.presentationKind),
    generationId: nullableString(source.generation_id ?? source.generationId),
    agenticTurnId: nullableString(source.agentic_turn_id ?? source.agenticTurnId),
    chatTurnId: nullableString(source.chat_turn_id ?? source.chatTurnId),
    conversationId: nullableString(source.conversation_id ?? source.conversationId),
    userMessageId: nullableString(source.user_message_id ?? source.userMessageId),
    assistantMessageId: nullableString(source.assistant_message_id ?? source.assistantMessageId),
    ...presentationTimes(source),
    latestWorkSequence: Math.max(
      0,
      integerField(
        source.latest_work_sequence ?? source.latestWorkSequence ?? source.work_sequence,
      ) ?? 0,
    ),
    lastRound: lastRound === undefined ? null : Math.max(0, lastRound),
    failureKind: normalizeFailureKind(source.failure_kind ?? source.failureKind),
    finalAnswerClassification: stringField(classification)
      ? normalizeDisplayState(classification)
      : null,
    stableWorkItemId: nullableString(source.stable_work_item_id ?? source.stableWorkItemId),
    idempotencyKey: nullableString(source.idempotency_key ?? source.idempotencyKey),
    finalAnswerText: safeText(source.final_answer_text ?? source.finalAnswerText) ?? null,
    workflowOutputs: normalizeWorkflowOutputs(source.workflow_outputs ?? source.workflowOutputs),
  }
}

/**
 * Needs no separator, because pieces of answer text keep their own outer blanks.
 */
const textOfItems = (items: readonly TurnWorkItem[]): string =>
  items.map((item) => item.text).join('')

export function finalAnswerText({ presentation, items }: TurnWorkHistory): string | null {
  if (presentation?.finalAnswerText) return presentation.finalAnswerText
  const answers = items.filter((item) => item.kind === 'assistant_text' && item.text)
  const final = answers.filter((item) => item.displayState === 'final')
  if (final.length > 0) return textOfItems(final)
  // Text not marked final counts as the answer only if the turn is classified so. Without the
  // check for no answers, the result would be an empty string instead of null.
  if (presentation?.finalAnswerClassification !== 'final' || answers.length === 0) return null
  // Taken from the answers and not from the presentation's `lastRound`, which may be a round
  // without answer text.
  const lastRound = Math.max(...answers.map((item) => item.round))
  return textOfItems(answers.filter((item) => item.round === lastRound))
}
