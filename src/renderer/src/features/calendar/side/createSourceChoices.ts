import { createSerialQueue } from '@shared/async/queue'
import { withTimeLimit } from '@shared/async/timeLimit'
import type { Clock } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { CalendarClient } from '@renderer/services/loomwell/calendar/calendarClient'
import { CHANGE_LIMIT_MS } from '@renderer/services/saving/useDeploymentSaving'

/** By then the calendar has been read again, and shows what holds. */
const FAILURE_MS = 30_000

interface SourceChoicesState {
  /** Calendars that were just switched on or off, until what is read shows it. */
  readonly chosen: ReadonlyMap<string, boolean>
  readonly hasFailed: boolean
}

export interface SourceChoices {
  readonly store: ReadableStore<SourceChoicesState>
  /**
   * Takes effect on screen at once. Several in quick succession are saved one after the other; `refresh` then
   * reads what the deployment shows.
   */
  select(sourceId: string, selected: boolean, refresh: () => Promise<void>): Promise<void>
  forgetFailure(): void
}

const NOTHING: SourceChoicesState = { chosen: new Map(), hasFailed: false }

export function createSourceChoices(
  client: Pick<CalendarClient, 'select'>,
  clock: Clock,
): SourceChoices {
  const store = createStore<SourceChoicesState>()(() => NOTHING)
  const queue = createSerialQueue()
  let unsettled = 0
  let cancelForgetting = () => {}

  const forgetFailure = () => store.setState({ hasFailed: false })
  function tellFailure() {
    store.setState({ hasFailed: true })
    cancelForgetting()
    cancelForgetting = clock.after(FAILURE_MS, forgetFailure)
  }

  return {
    store,
    forgetFailure,
    async select(sourceId, selected, refresh) {
      unsettled += 1
      store.setState(({ chosen }) => ({
        chosen: new Map(chosen).set(sourceId, selected),
        hasFailed: false,
      }))
      try {
        await queue(() =>
          withTimeLimit(clock, CHANGE_LIMIT_MS, (signal) =>
            client.select(sourceId, selected, signal),
          ),
        )
      } catch {
        tellFailure()
      }
      if (unsettled === 1) await refresh()
      unsettled -= 1
      if (unsettled === 0) store.setState({ chosen: NOTHING.chosen })
    },
  }
}
