import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { InstanceRoster, RosterState } from './instanceRoster'
import { usePlatform } from './platform'

type RosterView = Pick<RosterState, 'instances' | 'activeId' | 'activeIdentity' | 'badgeMap'> &
  Pick<InstanceRoster, 'switch' | 'add' | 'signOut' | 'beforeDeploymentSwitch'>

/** The deployments of the program, and what people do with them. Empty on a web page. */
export function useInstanceRoster(): RosterView {
  const { roster } = usePlatform()
  const state = useStore(roster.store)
  return useMemo(() => ({ ...roster, ...state }), [roster, state])
}
