import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useChatRuns } from '@renderer/features/agentRuns'
import { SubagentLaunchPills } from './SubagentLaunchPills'

/** The sub-agents that one turn of the chat on screen has sent out. */
export function LaunchedAgents({ turnId }: { turnId: string }) {
  const { store, open } = useChatRuns()
  const launched = useStore(
    store,
    useShallow(({ runs }) => runs.filter(({ parent_turn_id }) => parent_turn_id === turnId)),
  )
  return (
    launched.length > 0 && (
      <SubagentLaunchPills runs={launched} collisionRuns={store.getState().runs} onOpenRun={open} />
    )
  )
}
