import { Bot } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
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
  const { openChat, timeline, error, canRetry, isOpening } = state
  const header = <Header builder={builder} state={state} />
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
      <BuilderPanel
        label="Agent Builder"
        logLabel="Agent Builder timeline"
        header={header}
        count={timeline.rows.filter(({ kind }) => kind === 'request').length}
        error={error}
        onRetry={canRetry ? builder.retry : undefined}
        composer={<Composer builder={builder} state={state} />}
      >
        {timeline.rows.length === 0 && <EmptyTimeline {...{ isOpening, error }} />}
        {timeline.rows.map((row) => (
          <TimelineEntry key={row.id} row={row} names={names} />
        ))}
        {isWorking(timeline) && <LiveStatus label="Building Agents" />}
      </BuilderPanel>
    </div>
  )
}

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

function Header({ builder, state }: PartProps) {
  const { openChat, timeline, chats, activeChatId, firstRequests, running, error } = state
  const [clearing, setClearing] = useState<'asking' | 'failed' | null>(null)
  const clearButton = useRef<HTMLButtonElement>(null)
  const isBusy = isWorking(timeline)

  async function clear() {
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

function Composer({ builder, state }: PartProps) {
  const { openChat, running, isOpening, timeline } = state
  const { rows } = timeline
  const requests = useMemo(
    () => (isOpening ? null : rows.filter((row) => row.kind === 'request')),
    [isOpening, rows],
  )
  const { text, write, send } = useMessageDraft('agent-builder', {
    conversation: openChat?.chat_id ?? '',
    requests,
    onArrived: builder.clearError,
  })

  return (
    <BuilderComposer
      label="Message Agent Builder"
      placeholder="Describe a change or ask about this draft…"
      sendLabel="Send message"
      stopLabel="Stop Agent Builder"
      hint="Enter to send · Shift+Enter for a new line"
      text={text}
      onChange={write}
      onSend={() => void send(builder.send)}
      onStop={() => void builder.stop()}
      isWorking={isWorking(timeline)}
      isWaiting={running.has('send') || running.has('stop') || isOpening}
      obstacle={isReadOnly(state) && 'This chat is archived. Continue in a new one.'}
    />
  )
}
