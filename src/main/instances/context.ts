import type { Clock } from '@shared/time/clock'
import type { InstanceChanges, Roster } from './roster'

/** What the parts of one running session share. */
export interface InstanceContext {
  readonly instanceId: string
  /** Begins every line of the log. */
  readonly tag: string
  readonly roster: Roster
  readonly clock: Clock
  /** Fires when the session stops; later answers are dropped. */
  readonly signal: AbortSignal
  /** Tells every window how the roster looks now. */
  pushRoster(): void
  /** Changes the instance's entry. Windows hear of it also when the disk does not take it. */
  updateEntry(changes: InstanceChanges): void
}
