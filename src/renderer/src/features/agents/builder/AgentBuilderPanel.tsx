/*
 * Shows the Builder chat from the state in builder.store and sends what people do back through the
 * builder's methods. AgentBuilderPanel shows loading or failure until a chat is open, then the
 * Conversation, with the same kind of header in both. Conversation brings together the timeline
 * rows, the message draft and the composer, while Header deals with past chats, clearing, and
 * going on from an archived chat. Whether the Builder works and whether the chat is read-only are
 * derived from the state; only the stage of the clear dialog and a failed send are remembered
 * here.
 */
import { Bot } from 'lucide-react'
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import {
  BuilderComposer,
  BuilderPanel,
  ClearChatDialog,
  whyNotCleared,
} from '@renderer/features/builder'
import { LiveStatus } from '@renderer/features/transcript'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { usesTouch } from '@renderer/kit/lib/usesTouch'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { useMessageDraft } from '@renderer/services/drafts/useMessageDraft'
import { type AgentBuilder, type AgentBuilderState, isReadOnly } from './createAgentBuilder'
import { PastChats } from './PastChats'
import { type BuilderNames, TimelineEntry } from './TimelineEntry'
import { isWorking } from './timeline'
import './AgentBuilderPanel.css'

interface AgentBuilderPanelProps {
  builder: AgentBuilder
  names: BuilderNames
}

/** A chat in which people say how their agents should change. */
export function AgentBuilderPanel({ builder, names }: AgentBuilderPanelProps) {
  const state = useStore(builder.store)
  const { openChat, error } = state
  const header = <Header builder={builder} state={state} />
  // Without a chat an error takes the whole panel and offers a retry. Once a chat is open, errors
  // go to the Conversation, which keeps its rows on screen.
  if (!openChat)
    return (
      <section className="agent-builder" aria-label="Agent Builder">
        {header}
        {error ? (
          <ReadFailure isAlone text={error} onRetry={builder.retry} />
        ) : (
          <WaitingCard>Loading Agent Builder…</WaitingCard>
        )}
      </section>
    )
  return (
    <div className="agent-builder">
      <Conversation {...{ builder, state, names, header }} />
    </div>
  )
}

/**
 * Waiting comes before the error, so a chat that is being opened shows as loading even if an error
 * is set. The invitation needs both to be absent.
 */
function EmptyTimeline({ isOpening, error }: Pick<AgentBuilderState, 'isOpening' | 'error'>) {
  if (isOpening) return <WaitingCard>Loading Agent Builder…</WaitingCard>
  // Perhaps something was said that could not be read.
  if (error) return null
  return (
    <EmptyNote icon={<Bot />} title={<b>What should your Agents do?</b>}>
      Describe a new Agent, or what one of them should do differently. The Builder writes the
      drafts, and you commit them.
    </EmptyNote>
  )
}

interface PartProps {
  builder: AgentBuilder
  state: AgentBuilderState
}

/**
 * Before a chat is open only the title and subtitle show. The panel places this header in two
 * different trees, so React mounts it anew, with no dialog open, when the first chat arrives.
 */
function Header({ builder, state }: PartProps) {
  const { openChat, timeline, chats, activeChatId, firstRequests, running, error } = state
  // null means no dialog. Only "failed" lets the error through, so a dialog just opened does not
  // show one left by something else.
  const [clearing, setClearing] = useState<'asking' | 'failed' | null>(null)
  const clearButton = useRef<HTMLButtonElement>(null)
  const isBusy = isWorking(timeline)

  async function clear() {
    // The stage changes only once the outcome is known, so the dialog stays open and busy
    // meanwhile. Success closes it, and failure keeps it open for another try.
    setClearing((await builder.clear()) ? null : 'failed')
  }

  return (
    <PanelHeader title="Builder" subtitle="Describe changes without committing them.">
      {openChat && (
        <>
          <PastChats {...{ chats, activeChatId, firstRequests }} onSelect={builder.selectChat} />
          {isReadOnly(state) && (
            <Button
              loading={running.has('continue')}
              onClick={() => void builder.continueInNewChat()}
            >
              Continue in new chat
            </Button>
          )}
          <Button
            ref={clearButton}
            variant="ghost"
            aria-label="Clear builder chat"
            waiting={running.has('clear')}
            disabled={
              isReadOnly(state)
                ? 'This chat is archived. Continue in a new one.'
                : whyNotCleared(isBusy, !timeline.hasContent)
            }
            onClick={() => setClearing('asking')}
          >
            Clear
          </Button>
        </>
      )}
      {clearing && (
        <ClearChatDialog
          ariaLabel="Clear Agent Builder chat"
          isWorking={isBusy}
          busy={running.has('clear')}
          error={clearing === 'failed' ? error : ''}
          returnFocusRef={clearButton}
          onConfirm={() => void clear()}
          onClose={() => setClearing(null)}
        >
          This archives the idle chat and starts a new empty chat.
        </ClearChatDialog>
      )}
    </PanelHeader>
  )
}

interface ConversationProps extends PartProps {
  names: BuilderNames
  header: ReactNode
}

function Conversation({ builder, state, names, header }: ConversationProps) {
  const { openChat, running, isOpening, timeline, error, canRetry } = state
  const { rows } = timeline
  // null says that the requests are not known yet, which an empty list would not: that stands for
  // a chat without any. The memo keeps the same array until the rows or isOpening change.
  const requests = useMemo(
    () => (isOpening ? null : rows.filter((row) => row.kind === 'request')),
    [isOpening, rows],
  )
  // The draft name is fixed while the conversation follows the open chat, so the hook is told when
  // the text belongs to another chat.
  const { text, write, send } = useMessageDraft('agent-builder', {
    conversation: openChat?.chat_id ?? '',
    requests,
    onArrived: builder.clearError,
  })
  const [isUnsent, setIsUnsent] = useState(false)
  async function sendText() {
    // A send that gives false is remembered, because it changes what the retry button does; the
    // next successful send clears it.
    setIsUnsent(!(await send(builder.send)))
  }
  // Retry has two meanings. A text that did not go and is still in the field is sent again; if the
  // field is blank or the last send went through, the builder's own retry runs. The button appears
  // only while canRetry is set.
  const retry = isUnsent && text.trim() ? () => void sendText() : builder.retry

  return (
    <BuilderPanel
      label="Agent Builder"
      logLabel="Agent Builder timeline"
      header={header}
      count={rows.filter(({ kind }) => kind === 'request').length}
      isWorking={isWorking(timeline)}
      error={error}
      onRetry={canRetry ? retry : undefined}
      composer={
        <BuilderComposer
          label="Message Agent Builder"
          placeholder="Describe a change or ask about this draft…"
          sendLabel="Send message"
          stopLabel="Stop Agent Builder"
          hint={!usesTouch() && 'Enter to send · Shift+Enter for a new line'}
          text={text}
          onChange={write}
          onSend={() => void sendText()}
          onStop={() => void builder.stop()}
          isWorking={isWorking(timeline)}
          isWaiting={running.has('send') || running.has('stop') || isOpening}
          obstacle={isReadOnly(state) && 'This chat is archived. Continue in a new one.'}
        />
      }
    >
      {rows.length === 0 && <EmptyTimeline {...{ isOpening, error }} />}
      {rows.map((row) => (
        <TimelineEntry key={row.id} row={row} names={names} />
      ))}
      {isWorking(timeline) && <LiveStatus label="Building Agents" />}
    </BuilderPanel>
  )
}
