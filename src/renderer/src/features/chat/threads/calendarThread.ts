/*
 * Finds or begins the conversation with the calendar agent, sends to it, lets it lapse, and leads
 * back to the chat before. Opening takes the conversation used last; if that is too old, its
 * unsent text moves on to a new one. A message goes to the deployment first, and its answer
 * decides which thread is bound, shown and followed. Openings share one source of abort signals,
 * so leaving or expiring cancels one that is still under way. A subscription to the store notes
 * where to return.
 */
import type { Latest } from '@shared/async/latest'
import type { StoreApi } from 'zustand/vanilla'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { holdsSent, withoutSent } from '@renderer/services/drafts/sentMessages'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import { showSteering } from '../turns/followedTurn'
import type { ChatThreadState } from './chatSessionTypes'
import {
  conversationChatKey,
  newCalendarChatKey,
  UNFILED,
  type ChatThread,
  type ChatThreadKey,
  type ProjectTarget,
} from './chatThread'
import type { ConversationList } from './conversationList'
import type { CalendarActions, CalendarInput } from './specialActionTypes'
import type { ActivationPorts, ThreadActivation } from './threadActivation'
import type { ThreadTurns } from './threadTurns'

/** After so long without a question the calendar begins a new conversation. */
export const CALENDAR_REUSE_MS = 3 * 60 * 60 * 1000

interface CalendarPorts
  extends Pick<WorkspacePorts, 'connection'>, Pick<ActivationPorts, 'drafts' | 'project'> {
  /** Ends with whatever a person opens later. */
  calendarOpening: Latest
  list: ConversationList
  threads: ThreadActivation
  turns: ThreadTurns
}

const isCalendar = ({ calendar_context }: Pick<ConversationSummary, 'calendar_context'>) =>
  calendar_context?.version === 1

/** The one that a person used last; of two at the same time, always the same one. */
const lastUsed = (conversations: readonly ConversationSummary[]): ConversationSummary | null =>
  conversations.filter(isCalendar).reduce<ConversationSummary | null>((last, each) => {
    // A missing time counts as empty text, which sorts before any other, so a conversation never
    // used loses to a used one.
    const [time, lastTime] = [each, last].map((one) => one?.last_accepted_user_message_at ?? '')
    // Of equal times the greater id wins, whatever the order of the list.
    if (!last || time === lastTime) return last && last.id > each.id ? last : each
    return (time ?? '') > (lastTime ?? '') ? each : last
  }, null)

/** The conversation that a person has with the calendar agent. */
export function createCalendarActions(
  store: StoreApi<ChatThreadState>,
  { connection, calendarOpening, drafts, list, project, threads, turns }: CalendarPorts,
): CalendarActions {
  const shown = () => {
    const { activeChatKey, chatThreads } = store.getState()
    // Null when no chat is active, and also when the active key has no thread.
    return (activeChatKey !== null && chatThreads.get(activeChatKey)) || null
  }
  // At 10:00 a question of 07:30 is recent, one of exactly 07:00 is not. A missing time parses to
  // NaN, for which the comparison is false, so it counts as old.
  const isRecent = (acceptedAt: string | null | undefined, now: number) =>
    now - Date.parse(acceptedAt ?? '') < CALENDAR_REUSE_MS

  /** The chat that was on screen before the calendar's, and the group that was chosen there. */
  let chatBefore: { key: ChatThreadKey | null; target: ProjectTarget | null } = {
    key: null,
    target: null,
  }
  store.subscribe(({ activeChatKey, chatThreads }, { activeChatKey: key }) => {
    // Nothing is noted when the active chat stays the same or when a calendar thread is left.
    // Moving between two calendar conversations therefore keeps the chat from before the first.
    if (key === activeChatKey || (key && chatThreads.get(key)?.calendarSelection)) return
    chatBefore = { key, target: project.store.getState().activeChatProjectTarget }
  })

  /** The last one that has not begun comes back, with what was typed there. */
  function beginConversation(typed = '') {
    // Taking up the unbegun thread keeps repeated openings from piling up empty ones.
    const known = [...store.getState().chatThreads.values()].find(
      ({ calendarSelection, conversationId }) => calendarSelection && conversationId === null,
    )
    const thread = known ?? threads.addThread(UNFILED, { key: newCalendarChatKey() })
    if (thread !== shown()) threads.activate(thread)
    if (typed)
      threads.setComposerDraft(thread.key, (own) => [own, typed].filter(Boolean).join('\n'))
  }

  /** What was typed in a conversation that is over goes on in the next one. */
  function beginAfter(conversationId: string) {
    // The text lies in the thread if there is one, otherwise in the drafts under the key of the
    // conversation. It is cleared where it was found, so that it does not stand in both
    // conversations.
    const thread = store.getState().chatThreads.get(threads.keyOf(conversationId))
    const draftKey = conversationChatKey(conversationId)
    const typed = thread?.draft ?? drafts.textOf(draftKey)
    if (thread) threads.updateThread(thread.key, (known) => ({ ...known, draft: '' }))
    else drafts.write(draftKey, '')
    beginConversation(typed)
  }

  // Without a conversation id a new conversation starts, and only then is the approve mode sent
  // along. The idempotency key comes from the caller, so a retry of the same input carries the
  // same key. The options name the conversation only when the person has chosen it explicitly.
  const sendInput = (
    { approveMode = 'auto_review', conversationId, inputKind, intent, key, prompt }: CalendarInput,
    { chatStreams }: NonNullable<ReturnType<typeof connection>>,
  ) =>
    chatStreams.sendChatStreamCommand(
      {
        type: conversationId ? 'append_turn' : 'start_turn',
        conversation_id: conversationId,
        ...(!conversationId && { conversation: { approve_mode: approveMode } }),
        message: prompt,
        idempotency_key: key,
        attachments: [],
        calendar_submission: { version: 1, intent, input_kind: inputKind },
      },
      { conversationId: intent === 'explicit_resume' ? conversationId : null, turnId: null },
    )

  /** The thread of the conversation that took the message, which the deployment may have chosen itself. */
  function threadOfAnswer(asked: ChatThread, conversationId: string): string {
    // Read again, because the thread may have been bound while the answer was on its way; if it is
    // gone, its state from before the sending serves.
    const { conversationId: known } = store.getState().chatThreads.get(asked.key) ?? asked
    if (known === null) threads.bindConversation(asked.key, conversationId)
    const key = threads.keyOf(conversationId)
    // Whoever has opened a certain one meanwhile stays there.
    const isChosen = asked.calendarSelection === 'explicit_resume'
    // If thread A asked and the conversation belongs to thread B, B comes on screen, provided that
    // A is still shown and was not chosen explicitly.
    if (key !== asked.key && shown()?.key === asked.key && !isChosen) {
      threads.activateConversation(conversationId)
      threads.updateThread(key, (thread) => ({ ...thread, calendarSelection: 'automatic' }))
    }
    return key
  }

  /**
   * Only what was sent leaves the composer, not what was written since, as in another window. After a restart the
   * answer comes in another thread than the one where it was written.
   */
  function takeFromFields(prompt: string) {
    // The test uses the draft read here, but the cut is made in the draft as it is at the update.
    for (const { calendarSelection, draft, key } of store.getState().chatThreads.values())
      if (calendarSelection && holdsSent(draft, prompt))
        threads.updateThread(key, (thread) => ({
          ...thread,
          draft: withoutSent(thread.draft, prompt),
        }))
  }

  return {
    async openCalendarConversation(explicitId) {
      const current = connection()
      if (!current) return
      const { clock, session, transport } = current
      // Checked after each wait, so that a late answer cannot take the screen from something
      // opened since.
      const signal = calendarOpening(session.signal)
      const client = createChatClient(transport)
      try {
        // A given id spares the list. Without one, and without any calendar conversation, id stays
        // undefined and a new conversation begins.
        const id = explicitId ?? lastUsed(await client.listChatConversations())?.id
        if (signal.aborted) return
        const conversation = id ? await client.getChatConversation(id, signal) : null
        if (signal.aborted) return
        if (conversation && !isCalendar(conversation))
          throw new InvalidAnswerError('This is not a supported Calendar conversation.')
        // An explicit choice or a running turn counts, however old the last question is.
        const isUsed =
          explicitId !== undefined ||
          Boolean(conversation?.active_turn) ||
          isRecent(conversation?.last_accepted_user_message_at, clock.now())
        if (!conversation) return beginConversation()
        if (!isUsed) return beginAfter(conversation.id)
        const { key } = threads.activateConversation(conversation.id)
        turns.receive(conversation)
        // The mark has effects later: only an automatic selection can expire, and an answer never
        // moves the screen away from an explicit one.
        threads.updateThread(key, (thread) => ({
          ...thread,
          calendarSelection: explicitId === undefined ? 'automatic' : 'explicit_resume',
        }))
      } catch (failure) {
        // An opening that was cancelled ends quietly; any other failure reaches the caller.
        if (!signal.aborted) throw failure
      }
    },

    expireCalendarConversation() {
      const thread = shown()
      const clock = connection()?.clock
      if (!clock || thread?.calendarSelection !== 'automatic' || thread.status === 'streaming')
        return
      // A missing time is ruled out first, because isRecent would take it for an old one.
      if (!thread.calendarAcceptedAt || isRecent(thread.calendarAcceptedAt, clock.now())) return
      // An opening still under way could otherwise bring the old conversation back on screen.
      calendarOpening.abort()
      if (thread.conversationId) beginAfter(thread.conversationId)
    },

    leaveCalendarConversation() {
      calendarOpening.abort()
      // Whoever has gone to another chat already stays there.
      if (shown()?.calendarSelection) threads.showAgain(chatBefore.key, chatBefore.target)
    },

    async submitCalendarMessage(input) {
      const current = connection()
      const asked = shown()
      if (!current || !asked) throw new Error('Sign in before sending a message.')
      const accepted = await sendInput(input, current)
      const { acceptedAt, conversationId, disposition, turnId } = accepted
      // The threads are unchanged up to here, so the text is still in the composer for the retry.
      if (!conversationId || !turnId || !acceptedAt)
        throw new Error('Submission acknowledgement is incomplete. Retry the same message.')
      // Once the session has ended the threads are left alone, though the message was accepted.
      if (current.session.signal.aborted) return accepted
      void list.refreshChatConversations()
      const key = threadOfAnswer(asked, conversationId)
      threads.updateThread(key, (thread) => withAccepted(thread, acceptedAt))
      takeFromFields(input.prompt)
      const follower = turns.of(key)
      const running = follower?.current()
      // A message that joined the turn followed here is shown in it directly. In other cases, such
      // as a new turn, the conversation is fetched again.
      if (disposition === 'steer' && running?.turnId === turnId) showSteering(running, input.prompt)
      // The message is safe already: whoever leaves meanwhile has not failed to send it.
      else await follower?.refresh().catch(() => undefined)
      return accepted
    },
  }
}

function withAccepted(thread: ChatThread, acceptedAt: string): ChatThread {
  // Receipts may come out of order, and the time must not go back: with 10:05 held, one of 10:00
  // changes nothing. Without a held time the comparison with NaN is false, and its negation lets
  // the new time in.
  const isLater = !(Date.parse(thread.calendarAcceptedAt ?? '') > Date.parse(acceptedAt))
  return { ...thread, error: null, ...(isLater && { calendarAcceptedAt: acceptedAt }) }
}
