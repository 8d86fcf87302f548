/*
 * Shows the runs of one store as a list beside the detail of the selected run. The store holds the
 * selection, the events and the loading flags, while `coversList` here only decides which of the
 * two columns is in front where they take turns. Choosing a run updates both; going back to the
 * list resets only `coversList`, so the run stays selected.
 */
import { useCallback, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { classNames } from '@renderer/kit/controls/classNames'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import '@renderer/kit/pages/ListAndDetail.css'
import { ListReturn } from '@renderer/kit/pages/ListReturn'
import '@renderer/kit/pages/PageSheet.css'
import { useNavigate } from '@renderer/kit/router/Router'
import { AgentRunDetail } from './AgentRunDetail'
import type { AgentRuns } from './agentRunsState'
import './AgentRunsInspector.css'
import { AgentRunsList } from './AgentRunsList'
import { RunsNotice } from './RunsNotice'
import { useAnswerLinks } from './useAnswerLinks'
import { usePanelKeys } from './usePanelKeys'

interface AgentRunsInspectorProps {
  runs: AgentRuns
  /**
   * Reached from the close button of the header and handed to `usePanelKeys` as well.
   */
  onClose(): void
}

/** Every run that worked for a person, in whichever chat it was sent out. */
export function AgentRunsInspector({ runs, onClose }: AgentRunsInspectorProps) {
  const state = useStore(runs.store)
  // `isLoading` holds back both columns, whereas `isHistoryLoading` only adds a line above a
  // detail that stays drawn. `state.runs` is tested on its own too, so a list that is absent after
  // loading draws no columns rather than an empty list.
  const { isLoading, isHistoryLoading, selectedRun, connection } = state
  /** One run is always selected. It covers the list only for people who have chosen it. */
  const [coversList, setCoversList] = useState(state.selectedRunId !== null)
  const navigate = useNavigate()
  // Beside this page there is no room for a document.
  const openChats = useCallback(() => navigate('/'), [navigate])
  // These links travel down to the memoised lines of the log, which draw again whenever the object
  // changes identity. That is why `openChats` is kept stable with `useCallback` and not written
  // inline.
  const links = useAnswerLinks(openChats)
  // Shared by the header, which attaches it to the close button, and `usePanelKeys`, which works
  // with that same button.
  const close = useRef<HTMLButtonElement>(null)
  usePanelKeys(close, true, onClose)
  return (
    <aside
      id="agent-runs-inspector"
      className="agent-runs-inspector"
      aria-label="Agent Run inspector"
    >
      <PanelHeader
        title="Agent Runs"
        subtitle="Owner-wide history"
        close={{
          ref: close,
          label: 'Close Agent Run inspector',
          tooltip: 'Close',
          onClick: onClose,
        }}
      >
        <span className="panel-header-note" aria-label={`Agent Runs stream ${connection}`}>
          {connection}
        </span>
      </PanelHeader>
      <RunsNotice runs={runs} />
      {isLoading && (
        <p className="runs-waiting" role="status">
          Loading Agent Runs…
        </p>
      )}
      {!isLoading && state.runs && (
        <div
          className={classNames(
            'agent-runs-columns list-and-detail takes-turns',
            coversList && 'covers-list',
          )}
        >
          <AgentRunsList
            label="Agent Runs list"
            runs={state.runs}
            selectedRunId={state.selectedRunId}
            emptyMessage="No Agent Runs in the working list."
            onSelect={(runId) => {
              // Selecting alone would not bring the detail forward: after a return to the list,
              // pressing the run that is already selected leaves the selected id as it was, so
              // `coversList` has to be set here as well.
              runs.select(runId)
              setCoversList(true)
            }}
          />
          {coversList && <ListReturn title="Agent Runs" onReturn={() => setCoversList(false)} />}
          <div className="agent-runs-selected">
            {isHistoryLoading && (
              <p className="runs-waiting" role="status">
                Loading run history…
              </p>
            )}
            {selectedRun ? (
              <AgentRunDetail
                run={selectedRun}
                runs={runs}
                events={state.events}
                approval={state.approval}
                busy={state.busy}
                links={links}
              />
            ) : (
              <p className="runs-waiting">Select an Agent Run to inspect its history.</p>
            )}
          </div>
        </div>
      )}
    </aside>
  )
}
