import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { Button } from '@renderer/kit/controls/Button'
import { useConnection } from '@renderer/services/session/connection'
import { AgentRunsInspector } from './AgentRunsInspector'
import type { AgentRuns } from './agentRunsState'
import { createAgentRuns } from './createAgentRuns'

/** The button that opens the history of a person's runs, and the panel with it. Each has its place on a page. */
export function useRunHistory(): { button: ReactNode; panel: ReactNode } {
  const [params] = useSearchParams()
  const [isOpen, setIsOpen] = useState(params.get('runs') === '1')
  const runs = useOpenRuns(isOpen, params.get('run'))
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
        Agent Runs{runs && <RunCount runs={runs} />}
      </Button>
    ),
    panel: runs && <AgentRunsInspector runs={runs} onClose={close} />,
  }
}

/** Runs are followed only while somebody looks at them. */
function useOpenRuns(isOpen: boolean, selectedRunId: string | null): AgentRuns | null {
  const connection = useConnection()
  const [opened] = useState(() => createStore<{ runs: AgentRuns | null }>(() => ({ runs: null })))
  useEffect(() => {
    if (!isOpen || !connection) return
    const runs = createAgentRuns({ connection, selectedRunId })
    opened.setState({ runs })
    return () => {
      runs.close()
      opened.setState({ runs: null })
    }
  }, [connection, isOpen, opened, selectedRunId])
  return useStore(opened, ({ runs }) => runs)
}

function RunCount({ runs }: { runs: AgentRuns }) {
  const count = useStore(runs.store, (state) => state.runs?.length ?? 0)
  return count > 0 && ` (${count})`
}
