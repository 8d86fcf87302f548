/*
 * Turns a stored conversation into the messages that a transcript shows. What all messages share
 * is worked out once, then unreadable and hidden messages are dropped, and each of the rest
 * becomes one record in its stored order. Activities are the main source for a message's work,
 * with the older tool summaries standing in for reads and file changes where activities yield
 * nothing. Stored data is checked entry by entry on the way, since it may not have the shape its
 * types promise.
 */
import { having, text } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { lastSegment } from '@shared/text/pathSegments'
import { friendlyChatError } from '@renderer/services/chatStream/chatFailure'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type {
  ChatConversation,
  ChatConversationMessage,
  StoredTurnPresentation,
} from '@renderer/services/loomwell/chatConversation'
import { type FileChange, fileChangesFromActivities } from './activities/fileChange'
import {
  fileReadCountFromActivities,
  fileReadCountFromToolSummaries,
  liveActivitiesFromActivities,
  readActivitiesFromActivities,
  readActivitiesFromToolSummaries,
} from './activities/parseMessageActivities'
import { activitiesByType, filledList, storedRecords, storedText } from './activities/storedFields'
import {
  connectorConnectionRequestsFromActivities,
  documentVersionRestoreRequestsFromActivities,
  notificationSentsFromActivities,
  scheduleChangesFromActivities,
} from './activities/turnOutcomes'
import { trimmedText } from './activities/values'
import type { OriginRef, StoredMessage } from './chatMessage'
import { normalizeCitationSources } from './citationSources'
import { normalizeImageResults } from './imageResults'
import { sanitizeAssistantText } from './toolMarkup'

/** The transcript of a stored conversation. */
export function conversationMessagesForUi(conversation: ChatConversation): StoredMessage[] {
  const { capabilities, messages } = conversation
  // Fork support counts only when the capability is exactly 1, so a missing one or another number
  // reads as unsupported.
  const context: MessageContext = {
    forksSupported: capabilities?.conversation_forks === 1,
    checkpointForksSupported: capabilities?.conversation_checkpoint_forks === 1,
    presentations: turnPresentations(conversation),
  }
  // The check for readable messages has to come first: `isHidden` trims the content, which would
  // throw if there were none.
  return messages.filter(isMessage).flatMap((message) => {
    const { role } = message
    return isShownRole(role) && !isHidden(message) ? shownMessage(message, role, context) : []
  })
}

/** One that cannot be read must not keep people from the others. */
const isMessage = having({ id: text, role: text, content: text })

/**
 * Other roles, such as `tool`, are left out of the transcript altogether.
 */
const isShownRole = (role: string): role is StoredMessage['role'] =>
  role === 'user' || role === 'assistant' || role === 'system'

/**
 * Only a person's blank message is hidden. An answer without text stays, since it may have failed
 * and then shows its error.
 */
const isHidden = ({ role, origin, content }: ChatConversationMessage): boolean =>
  (role === 'system' && origin === 'compaction') || (role === 'user' && !content.trim())

type Presentations = Partial<
  Record<StoredMessage['role'], ReadonlyMap<unknown, StoredTurnPresentation>>
>

/** What all messages of a conversation share. */
interface MessageContext extends Pick<
  StoredMessage,
  'forksSupported' | 'checkpointForksSupported'
> {
  /** By the message that each belongs to. */
  presentations: Presentations
}

/**
 * A map keeps the last entry of a repeated key, so the pairs are reversed to let the first one
 * win: of P and a later copy for the same message, P is set last and stays. `map` has made a new
 * array by then, so the stored list keeps its order. An entry that lacks the key ends up under
 * undefined, which no message id equals.
 */
function turnPresentations({ turn_presentations: entries }: ChatConversation): Presentations {
  /** The first one that names a message wins. */
  const by = (key: 'user_message_id' | 'assistant_message_id') =>
    new Map(
      listOf(entries, isRecord)
        ?.map((entry) => [entry[key], entry] as const)
        .reverse(),
    )
  // There is no map for system messages, so their presentation is undefined.
  return { user: by('user_message_id'), assistant: by('assistant_message_id') }
}

function shownMessage(
  message: ChatConversationMessage,
  role: StoredMessage['role'],
  { forksSupported, checkpointForksSupported, presentations }: MessageContext,
): StoredMessage {
  const { activities, attachments, quick_actions, quick_actions_status } = message
  // Older deployments stored summaries in place of activities.
  const summaries = message.tool_call_summaries
  // Groups the activities once, so that the readers below each take their own type without going
  // through the whole list again. Where the summaries can stand in they do so through `??`, so a
  // count of 0 from the activities would still be kept.
  const ofType = activitiesByType(activities)
  const reads = ofType.get('file_read')
  const changes = fileChangesFromActivities(ofType.get('file_change'))
  // Kept apart from the activities' changes until both are merged, because a background change has
  // the last word on a path.
  const background = backgroundFileChanges(message.background_documents)
  const restores = ofType.get('document_version_restore_request')
  const connections = ofType.get('connector_connection_request')
  // A single literal: records of this size that are put together from others are slow to make and read.
  return {
    kind: 'stored',
    id: message.id,
    turnId: message.turn_id ?? null,
    role,
    text: shownText(message),
    inputKind: isVoice(message.origin_ref) ? 'voice' : 'text',
    origin: message.origin ?? null,
    originRef: normalizeOriginRef(message.origin_ref),
    quickActions: (quick_actions_status === 'complete' && listOf(quick_actions, text)) || [],
    quickActionsStatus: quick_actions_status ?? null,
    completionStatus: message.completion_status,
    createdAt: message.created_at,
    statusNote: isIncomplete(message) ? 'Incomplete response recovered' : undefined,
    attachments: listOf(attachments, isRecord)?.filter(isReady),
    sources: normalizeCitationSources(message.citations),
    fileReadCount: fileReadCountFromActivities(reads) ?? fileReadCountFromToolSummaries(summaries),
    readActivities:
      readActivitiesFromActivities(reads) ?? readActivitiesFromToolSummaries(summaries),
    fileChanges: mergeFileChanges(changes ?? fileChangesFromActivities(summaries), background),
    liveActivities: liveActivitiesFromActivities(activities),
    notificationSents: notificationSentsFromActivities(ofType.get('notification_sent')),
    scheduleChanges: scheduleChangesFromActivities(ofType.get('schedule_change')),
    documentVersionRestoreRequests: documentVersionRestoreRequestsFromActivities(restores),
    connectorConnectionRequests: connectorConnectionRequestsFromActivities(connections),
    generatedDocuments: generatedDocuments(message.generated_documents),
    imageResults: normalizeImageResults(message.image_results),
    feedback: feedbackOf(message.feedback),
    forksSupported,
    checkpointForksSupported,
    turnPresentation: presentations[role]?.get(message.id),
  }
}

/** Older deployments may have stored something else in the place of a list, or of an entry. */
const listOf = <T>(
  list: readonly T[] | null | undefined,
  isEntry: (entry: unknown) => boolean,
): readonly T[] | undefined => (Array.isArray(list) ? list.filter(isEntry) : undefined)

/**
 * An attachment that is still uploading is left out, while the list itself stays, if need be
 * empty.
 */
const isReady = ({ status }: ChatAttachment): boolean => status === 'ready'

const isIncomplete = ({ completion_status }: ChatConversationMessage): boolean =>
  completion_status === 'incomplete'

function shownText(message: ChatConversationMessage): string {
  const { content, error_details } = message
  // Error details replace the content, except for an incomplete answer, where the part that
  // arrived is worth more than the error. Null or empty details count as no error. The details may
  // be stored as an object, so they are turned into text first.
  return error_details && !isIncomplete(message)
    ? friendlyChatError(textOf(error_details))
    : sanitizeAssistantText(content)
}

const isVoice = (origin: unknown): boolean =>
  isRecord(origin) && origin.calendar_input_kind === 'voice'

/** Null for what a person wrote, and for the calendar's own messages. */
export function normalizeOriginRef(origin: unknown): OriginRef | null {
  if (!isRecord(origin)) return null
  const workflowRunId = trimmedText(origin.workflow_run_id)
  const workflowId = trimmedText(origin.workflow_id)
  const scheduleId = trimmedText(origin.schedule_id)
  const title = trimmedText(origin.title)
  // A run can be referred to only together with its workflow. If either id is missing or blank,
  // the schedule is tried next, and without that there is no reference.
  if (workflowRunId && workflowId)
    return { workflowRunId, workflowId, title, versionNumber: origin.version_number }
  return scheduleId ? { scheduleId, title } : null
}

/** E-mail drafts have a panel of their own. */
const generatedDocuments = (documents: unknown): StoredMessage['generatedDocuments'] =>
  Array.isArray(documents)
    ? documents.filter(isRecord).filter(({ type }) => type !== 'email_draft')
    : undefined

/**
 * Null is kept apart from undefined: it is a valid stored value, while an unknown word such as
 * `sideways` becomes undefined.
 */
const feedbackOf = (feedback: unknown): StoredMessage['feedback'] =>
  feedback === 'up' || feedback === 'down' || feedback === null ? feedback : undefined

type FileChanges = readonly FileChange[] | undefined

/** Documents that a turn changed beside its activities, with their actions as stored. */
const backgroundFileChanges = (documents: unknown): FileChanges =>
  filledList(
    storedRecords(documents).flatMap(({ action, canonical_path }) => {
      // Without a path a change can be neither named nor matched with another, so the entry is
      // dropped.
      const path = storedText(canonical_path)
      if (!path) return []
      return { action: trimmedText(action), path, filename: lastSegment(path) ?? path }
    }),
  )

/** A background change takes the place of the activity's change that left the file at that path. */
function mergeFileChanges(primary: FileChanges, background: FileChanges): FileChanges {
  // Works on a copy, since the entries are replaced in place and the list passed in is read-only.
  const changes = [...(primary ?? [])]
  for (const change of background ?? []) {
    // Compares where a file ended up: a move from `a.md` to `b/a.md` is matched by a background
    // change at `b/a.md`, not by one at `a.md`. Changes already added take part too, so of two
    // background changes to a new path the later one stays.
    const index = changes.findIndex((held) => (held.destinationPath || held.path) === change.path)
    if (index < 0) changes.push(change)
    else changes[index] = change
  }
  // With no changes at all this gives undefined, not an empty list.
  return filledList(changes)
}
