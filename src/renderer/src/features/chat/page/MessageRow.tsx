/*
 * Draws one message by its role and kind: a notice for the system, a fixed question for what has
 * just been sent, a question that can be edited for a stored user message, and a turn for the
 * rest. The same props go down to questions and turns, while the actions behind forking and rating
 * come from the message scope. A question draws a turn beneath itself when its run was stopped
 * before an answer was stored. Forking is offered where a checkpoint id can be found and the
 * window is not one for a single chat.
 */
import { memo, useContext, useMemo } from 'react'
import { useStore } from 'zustand'
import {
  copyableChatText,
  type MarkdownMessageProps,
  rememberCopied,
} from '@renderer/features/markdown'
import {
  AgentMessage,
  type ChatMessage,
  type ForkOrigin,
  ForkOriginMarker,
  type LiveAnswer,
  MessageActionBar,
  type SentMessage,
  type StoredMessage,
  SystemRule,
  systemRuleLabel,
  UserMessage,
} from '@renderer/features/transcript'
import { useDraft } from '@renderer/services/drafts/useDraft'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import { MessageApprovals } from '../approvals/ChatApprovalsScope'
import { useMessageScope } from '../messageActions/messageScope'
import { LaunchedAgents } from '../outputs/LaunchedAgents'
import { MessageOutputs } from '../outputs/MessageOutputs'
import { SearchingState } from '../outputs/SearchingState'
import { thinkingVisibility } from '../thinkingVisibility'
import { OriginCard } from './OriginCard'

interface MessageRowProps {
  message: ChatMessage
  /** How texts open what they name. */
  markdown: Partial<MarkdownMessageProps>
  /**
   * For a user message this means the latest question, for others the last message of the
   * transcript.
   */
  isLatest: boolean
  /**
   * Rating, forking and editing are held back while this is true.
   */
  isRunning: boolean
  /** Where the conversation parts from its parent, if that is here. */
  forkOrigin?: ForkOrigin
}

type StoredRowProps = MessageRowProps & { message: StoredMessage }

/** One message of the transcript; only a message that changes is drawn again. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  // The order narrows the type: past the two returns the message is live or stored. Those two also
  // leave without a fork marker. As memo compares props by identity, a changed message has to
  // arrive as a new object.
  const { message, forkOrigin } = props
  if (message.role === 'system') return <SystemNotice text={message.text} />
  if (message.kind === 'sent') return <SentQuestion message={message} />
  return (
    <>
      {message.kind === 'stored' && message.role === 'user' ? (
        <Question {...props} message={message} />
      ) : (
        <Turn {...props} message={message} />
      )}
      {forkOrigin && <ForkMarker {...forkOrigin} />}
    </>
  )
})

/**
 * Texts known to systemRuleLabel become a labelled rule; all others are shown as they are.
 */
function SystemNotice({ text }: { text: string }) {
  const label = systemRuleLabel(text)
  return (
    <div className="message message--system">
      {label ? <SystemRule label={label} /> : <p className="system-notice">{text}</p>}
    </div>
  )
}

/**
 * The work of a turn, with its answer if it has one. The stored answer takes the place of the live one in the
 * same elements, so that what somebody has selected or opened there stays so.
 */
function Turn(props: MessageRowProps & { message: LiveAnswer | StoredMessage }) {
  const { message, markdown } = props
  const { documents, workflows, isSideChat } = useMessageScope()
  const showReasoning = useStore(thinkingVisibility)
  // Null for a live answer, which has no outputs, rating or fork point yet.
  const stored = message.kind === 'stored' ? message : null
  const notifications = stored?.notificationSents
  // Without notifications the set is empty, not missing. It keeps its identity until the list
  // itself changes.
  const cardNotificationIds = useMemo(
    () => new Set(notifications?.map(({ notificationId }) => notificationId)),
    [notifications],
  )
  // The message's own turn goes first, then the one in its stored presentation. With neither, no
  // launched agents are looked up.
  const turnId = message.turnId ?? stored?.turnPresentation?.chat_turn_id
  const agents = !isSideChat && turnId && <LaunchedAgents turnId={turnId} />
  // Apart from searching, live and stored answers share AgentMessage at the same place in the
  // tree. With the key that Messages keeps for the turn, this lets React go on with the elements
  // it has.
  return (
    <div className="message message--assistant">
      {message.kind === 'live' && message.state === 'searching' ? (
        <SearchingState scene={message.scene} note={message.statusNote} />
      ) : (
        <AgentMessage
          message={message}
          markdown={markdown}
          showReasoning={showReasoning}
          cardNotificationIds={cardNotificationIds}
          fileActions={documents.files}
          workflowActions={workflows}
        >
          {stored?.role === 'assistant' && <MessageOutputs message={stored} />}
          {agents}
          {stored?.role === 'assistant' && <AnswerActions {...props} message={stored} />}
        </AgentMessage>
      )}
      {!stored && agents}
      {message.approvalProposalIds && <MessageApprovals ids={message.approvalProposalIds} />}
    </div>
  )
}

function AnswerActions({
  message,
  isLatest,
  isRunning,
}: Pick<StoredRowProps, 'message' | 'isLatest' | 'isRunning'>) {
  const { actions } = useMessageScope()
  const { id, text, sources, createdAt, checkpointForksSupported, turnPresentation } = message
  // Undefined means that nothing was chosen here and the stored feedback counts. A null in the map
  // is a choice too and overrides that feedback.
  const rating = useStore(actions.store, ({ ratings }) => ratings.get(id))
  const isForking = useStore(actions.store, (state) => state.isForking)
  const isChatWindow = useContext(ChatWindowContext) !== null
  // Ends as the id of the stored answer or as something falsy, and then the action bar gets no
  // handler for forking. A fork under way keeps the handler but sets canFork to false.
  const checkpoint =
    checkpointForksSupported && !isChatWindow && turnPresentation?.assistant_message_id
  return (
    <MessageActionBar
      createdAt={createdAt}
      copyText={() => rememberCopied(copyableChatText(text, sources))}
      feedback={rating === undefined ? (message.feedback ?? null) : rating}
      onFeedback={(chosen) => actions.rate(id, chosen)}
      canFeedback={!isRunning}
      onForkFromHere={checkpoint ? () => void actions.fork(checkpoint) : undefined}
      canFork={!isRunning && !isForking}
      isLatest={isLatest}
    />
  )
}

function Question(props: StoredRowProps) {
  const { message, isLatest, isRunning } = props
  const { text, attachments, createdAt, inputKind, forksSupported, turnPresentation } = message
  const { actions } = useMessageScope()
  // Kept under the message id, so an unfinished edit belongs to its own question.
  const [edit, writeEdit] = useDraft(`edit:${message.id}`)
  const isChatWindow = useContext(ChatWindowContext) !== null
  // Here the fork point is the question itself, not its answer. It serves both canEdit and onEdit,
  // so a spoken question can be neither opened for editing nor forked by an edit.
  const checkpoint =
    forksSupported && !isChatWindow && inputKind !== 'voice' && turnPresentation?.user_message_id
  // Such a turn has no answer message to carry its work, so it is drawn from the question. As the
  // role is still user, Turn leaves out the outputs and the answer's actions.
  const hasNoAnswer =
    turnPresentation?.status === 'stopped' && !turnPresentation.assistant_message_id
  // A message without an origin counts as typed.
  const isTyped = message.origin !== 'schedule' && message.origin !== 'workflow_result'
  // onEdit looks at isRunning once more, since an edit may have been open before the run began. It
  // returns false when nothing is forked.
  return (
    <>
      <div className="message message--user">
        {isTyped ? (
          <UserMessage
            text={text}
            attachments={attachments}
            createdAt={createdAt}
            canEdit={Boolean(checkpoint) && !isRunning}
            isLatest={isLatest}
            keptEdit={{ text: edit, write: writeEdit }}
            editLabel={forksSupported ? 'Edit and fork' : 'Edit message'}
            onEdit={(edited) =>
              checkpoint && !isRunning ? actions.fork(checkpoint, edited) : false
            }
          />
        ) : (
          <OriginCard message={message} />
        )}
      </div>
      {hasNoAnswer && <Turn {...props} />}
    </>
  )
}

/**
 * The time is kept in milliseconds and turned into the ISO text that stored messages carry: 0
 * would become 1970-01-01T00:00:00.000Z.
 */
const SentQuestion = ({ message }: { message: SentMessage }) => (
  <div className="message message--user">
    <UserMessage
      text={message.text}
      attachments={message.attachments}
      createdAt={new Date(message.sentAtMs).toISOString()}
      canEdit={false}
    />
  </div>
)

function ForkMarker({ parentConversationId, parentTitle }: ForkOrigin) {
  const { openConversation } = useMessageScope()
  return (
    <div className="message message--system">
      <ForkOriginMarker
        parentConversationId={parentConversationId}
        parentTitle={parentTitle}
        onOpenParent={openConversation}
      />
    </div>
  )
}
