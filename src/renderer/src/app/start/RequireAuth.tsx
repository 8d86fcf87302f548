import type { ReactNode } from 'react'
import { Redirect, useLocation } from '@renderer/kit/router/Router'
import {
  useCapabilitiesFailure,
  useWorkflowCapability,
} from '@renderer/services/session/workflowCapabilities'
import { useAuth } from '@renderer/features/signIn'
import { pageAt } from '../pages'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'

/** Lets only signed-in people through, and to workflows only where the deployment has them. */
export function RequireAuth({ children }: { children: ReactNode }) {
  const workflowsEnabled = useWorkflowCapability()
  const failure = useCapabilitiesFailure()
  const { pathname, search } = useLocation()
  const { authReady, isLoggedIn } = useAuth()

  if (!authReady) return <WaitingCard>Checking your session…</WaitingCard>
  if (!isLoggedIn)
    return <Redirect to={`/?login=1&redirect=${encodeURIComponent(pathname + search)}`} />
  if (pageAt(pathname).needs === 'workflows') {
    if (workflowsEnabled === null)
      return <WaitingCard reason={failure}>Checking Workflow availability…</WaitingCard>
    if (!workflowsEnabled) return <Redirect to="/" />
  }
  return children
}
