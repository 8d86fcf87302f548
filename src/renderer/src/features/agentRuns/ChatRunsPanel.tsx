/*
 * Switches a side panel between a list of sub-agents and the thread of one. Two stores work
 * together: that of `useChatRuns` says whether the list is open, whether focus may be taken and
 * whether cleared runs show, while the `AgentRuns` store holds the records, events and selection.
 * The latter can be absent, and a waiting card is drawn until it arrives. Choosing a run or going
 * back to the list calls into `chatRuns`, and an effect then puts focus in the new view.
 */
import { ChevronLeft } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import type { AgentRuns } from './agentRunsState'
import { AgentRunsList } from './AgentRunsList'
import './ChatRunsPanel.css'
import { ChatRunThread } from './ChatRunThread'
import { isOver, runNames } from './agentRun'
import { RunsNotice } from './RunsNotice'
import { useAnswerLinks } from './useAnswerLinks'
import { useChatRuns } from './useChatRuns'
import { usePanelKeys } from './usePanelKeys'

/** The sub-agents of a chat, beside it: the work of one, or the list of all. */
export function ChatRunsPanel() {
  const chatRuns = useChatRuns()
  const { agentRuns, isListOpen, takesFocus } = useStore(chatRuns.store)
  // Attached to the 'View all' button, which exists only while a thread is shown; with the list
  // open, `current` is null.
  const first = useRef<HTMLButtonElement>(null)
  const panel = useRef<HTMLDivElement>(null)
  usePanelKeys(first, takesFocus, chatRuns.close, () => {
    // Read from the store when called and not captured at render, so the pill sought is that of
    // the run selected at that moment. With no such pill on the page the answer is null.
    const { selectedRunId } = chatRuns.store.getState().panel
    return document.querySelector(`.subagent-pill[data-run-id="${selectedRunId}"]`)
  })

  // Whatever was pressed is gone with the view that it led away from.
  useEffect(() => {
    // A panel that opened without asking for focus must leave it where the person is working.
    if (!takesFocus) return
    // Only the list marks a run with `aria-current`, so in a thread the search falls through to
    // the second query. That one returns the first match in document order, whichever of its two
    // selectors it fits.
    const chosen = panel.current?.querySelector('.agent-run[aria-current]')
    recoverFocus(chosen ?? panel.current?.querySelector('.agent-run, header button'))
  }, [isListOpen, takesFocus])

  return (
    <div ref={panel} className="chat-runs">
      <PanelHeader
        start={
          !isListOpen && (
            <Button
              ref={first}
              variant="ghost"
              aria-label="View all sub-agents"
              onClick={chatRuns.openList}
            >
              <ChevronLeft />
              View all
            </Button>
          )
        }
        title={isListOpen ? 'Agents' : agentRuns && <RunName runs={agentRuns} />}
        close={{ label: 'Collapse Sub-agent panel', tooltip: 'Collapse', onClick: chatRuns.close }}
      />
      {agentRuns ? (
        <ChatRunsContent runs={agentRuns} isListOpen={isListOpen} onSelect={chatRuns.open} />
      ) : (
        <WaitingCard />
      )}
    </div>
  )
}

function RunName({ runs }: { runs: AgentRuns }) {
  // Selects just this field, so the events and notices of the same store do not redraw the title.
  const run = useStore(runs.store, ({ selectedRun }) => selectedRun)
  if (!run) return 'Sub-agent'
  // Alias 'Scout' and agent 'Editor' give "Scout" followed by " · Editor"; if both are 'Scout',
  // `name` is empty and the separator goes with it.
  const [alias, ...name] = runNames(run)
  return (
    <>
      {alias}
      <span>{name.map((part) => ` · ${part}`)}</span>
    </>
  )
}

interface ChatRunsContentProps {
  runs: AgentRuns
  isListOpen: boolean
  onSelect(runId: string): void
}

function ChatRunsContent({ runs, isListOpen, onSelect }: ChatRunsContentProps) {
  const { isLoading, isHistoryLoading, selectedRun, events, approval, busy, error } = useStore(
    runs.store,
  )
  // Passes the closing of this panel where the inspector passes a move to the chats.
  const links = useAnswerLinks(useChatRuns().close)
  // Keying the thread by run id mounts a new one for another run, so scroll position is not
  // carried across. The hint to select a sub-agent is held back on an error, which `RunsNotice`
  // already shows.
  return (
    <>
      <RunsNotice runs={runs} />
      {isLoading && (
        <p className="runs-waiting" role="status">
          Loading sub-agents…
        </p>
      )}
      {!isLoading && isListOpen && <ChatRunsList runs={runs} onSelect={onSelect} />}
      {!isLoading && !isListOpen && (
        <>
          {isHistoryLoading && (
            <p className="runs-waiting" role="status">
              Loading sub-agent history…
            </p>
          )}
          {selectedRun ? (
            <ChatRunThread
              key={selectedRun.id}
              run={selectedRun}
              runs={runs}
              events={events}
              approval={approval}
              busy={busy}
              links={links}
            />
          ) : (
            !error && <p className="runs-waiting">Select a sub-agent to follow its work.</p>
          )}
        </>
      )}
    </>
  )
}

/**
 * 'Show completed' goes by this and not by status: a run that has ended but was not cleared stays
 * in the list with the box unticked.
 */
const isCleared = (run: AgentRun) => run.working_list_cleared_at !== null

function ChatRunsList({ runs, onSelect }: Pick<ChatRunsContentProps, 'runs' | 'onSelect'>) {
  const chatRuns = useChatRuns()
  const showsCompleted = useStore(chatRuns.store, ({ panel }) => panel.showsCompleted)
  const { runs: all, selectedRunId, connection } = useStore(runs.store)
  // Comes after the hooks, whose number and order must be the same in each render.
  if (!all) return null
  const shown = all.filter((run) => showsCompleted || !isCleared(run))
  // Counts among the shown runs. With one running, one finished and one finished and cleared, an
  // unticked box shows two runs and "1 active".
  const active = shown.filter((run) => !isOver(run)).length
  return (
    <>
      <div className="chat-runs-toolbar">
        <span>
          {active} active · updates {connection}
        </span>
        <label>
          <input
            type="checkbox"
            checked={showsCompleted}
            onChange={(event) => chatRuns.showCompleted(event.target.checked)}
          />
          Show completed
        </label>
      </div>
      <AgentRunsList
        label="Agents list"
        runs={shown}
        selectedRunId={selectedRunId}
        emptyMessage="No sub-agents to show."
        onSelect={onSelect}
      />
    </>
  )
}
