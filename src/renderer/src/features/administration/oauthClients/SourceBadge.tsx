import { StatusPill } from '@renderer/kit/controls/StatusPill'

/** "db" where the deployment keeps the client itself. */
export const isManagedHere = ({ source }: { source?: string | null }): boolean => source === 'db'

/** Whether the deployment has a client of its own. */
export const SourceBadge = (setup: { source?: string | null }) =>
  isManagedHere(setup) ? (
    <StatusPill tone="good">Managed here</StatusPill>
  ) : (
    <StatusPill tone="caution">Not configured</StatusPill>
  )
