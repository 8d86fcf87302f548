/*
 * Sorts the conversations once and deals them out to General and the projects, matching each
 * conversation's target with the group's key.
 */
import { targetOf, UNFILED, type ProjectTarget } from '../../threads/chatThread'
import { newestFirst } from '../../threads/conversationRows'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'

export interface ConversationGroup {
  key: ProjectTarget
  name: string
  /** Null for the conversations outside every project. */
  project: ChatProject | null
  conversations: readonly ConversationSummary[]
}

/** General first, then the projects; the newest conversation first in each of them. */
export function groupConversations(
  projects: readonly ChatProject[],
  conversations: readonly ConversationSummary[],
): ConversationGroup[] {
  // toSorted makes a new array, so the caller's stays as it was. The filter below keeps this order
  // within each group.
  const newest = conversations.toSorted(newestFirst)
  const groupOf = (project: ChatProject | null): ConversationGroup => {
    const key = project?.id ?? UNFILED
    return {
      key,
      name: project?.name ?? 'General',
      project,
      conversations: newest.filter(({ project_id }) => targetOf(project_id) === key),
    }
  }
  // The null stands for General, so two projects give three groups, even when some are empty.
  return [null, ...projects].map(groupOf)
}
