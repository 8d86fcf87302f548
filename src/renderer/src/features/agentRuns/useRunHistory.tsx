/*
 * Gives a page a button and a panel for a person's runs, both driven by one open flag. When the
 * panel is open and there is a connection, useOpenHistory creates and starts the runs and puts
 * them in a small store; closing stops them and takes them out. The search parameters have a say
 * too: runs=1 opens the panel from the start, and run names the selected run.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { Button } from '@renderer/kit/controls/Button'
import { useSearchParams } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import { AgentRunsInspector } from './AgentRunsInspector'
import type { AgentRuns } from './agentRunsState'
import { createAgentRuns } from './createAgentRuns'

/** The button that opens the history of a person's runs, and the panel with it. Each has its place on a page. */
export function useRunHistory(): { button: ReactNode; panel: ReactNode } {
  const [params] = useSearchParams()
  // Read for the first render only: a later change of the parameter neither opens nor closes the
  // panel.
  const [isOpen, setIsOpen] = useState(params.get('runs') === '1')
  const { runs, count } = useOpenHistory(isOpen, params.get('run'))
  const toggle = useRef<HTMLButtonElement>(null)
  const close = useCallback(() => {
    setIsOpen(false)
    toggle.current?.focus()
  }, [])
  return {
    button: (
      <Button
        ref={toggle}
        variant="ghost"
        aria-expanded={isOpen}
        aria-controls="agent-runs-inspector"
        onClick={() => setIsOpen(!isOpen)}
      >
        Agent Runs{count > 0 && ` (${count})`}
      </Button>
    ),
    panel: runs && <AgentRunsInspector runs={runs} onClose={close} />,
  }
}

interface RunHistory {
  /** Followed only while somebody looks at them. */
  readonly runs: AgentRuns | null
  /** How many there were when they were last listed. */
  readonly count: number
}

function useOpenHistory(isOpen: boolean, selectedRunId: string | null): RunHistory {
  const connection = useConnection()
  const [history] = useState(() => createStore<RunHistory>(() => ({ runs: null, count: 0 })))
  useEffect(() => {
    if (!isOpen || !connection) return
    const runs = createAgentRuns({ connection, selectedRunId })
    const stop = runs.start()
    history.setState({ runs })
    runs.store.subscribe(({ runs: listed }) => {
      // Until a new list has arrived, the count from the last time stays on the button.
      if (listed) history.setState({ count: listed.length })
    })
    return () => {
      stop()
      // setState merges, so count survives and the button keeps its number while the panel is
      // closed.
      history.setState({ runs: null })
    }
  }, [connection, isOpen, history, selectedRunId])
  return useStore(history)
}
