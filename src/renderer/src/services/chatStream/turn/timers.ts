/*
 * Holds the running waits of a turn and turns their end into inputs for `dispatch`. A named timer
 * ends in a `due` input that carries its name; the reconnect countdown reports the seconds left
 * and ends in `reconnect-due`. The two are stopped separately, so `stopWaiting` leaves the
 * countdown running.
 */
import type { Clock } from '@shared/time/clock'
import { untilReturn } from '../../session/returns'
import { countDown } from '../../sockets/waits'
import type { ChatConnectionStatus } from '../callbacks'
import type { TurnInput, TurnTimer } from './state'
import type { TurnRunner } from './step'

/** The waits of one turn: each timer runs at most once at a time. */
export function createTurnTimers(
  clock: Clock,
  dispatch: (input: TurnInput) => void,
  report: (status: ChatConnectionStatus) => void,
): Pick<TurnRunner, 'wait' | 'stopWaiting' | 'waitToReconnect' | 'stopReconnecting'> {
  const running = new Map<TurnTimer, () => void>()
  let stopCountdown: (() => void) | undefined
  const stop = (timer: TurnTimer) => {
    running.get(timer)?.()
    running.delete(timer)
  }
  return {
    wait(timer, ms) {
      // Overwriting the map entry alone would lose the earlier cancel function, and the old wait
      // would still dispatch.
      stop(timer)
      running.set(
        timer,
        clock.after(ms, () => dispatch({ type: 'due', timer })),
      )
    },
    stopWaiting: (...timers) => timers.forEach(stop),
    waitToReconnect(ms) {
      stopCountdown = countDown(
        untilReturn(clock),
        ms,
        (retryInSeconds) => report({ state: 'reconnecting', retryInSeconds }),
        () => dispatch({ type: 'reconnect-due' }),
      )
    },
    stopReconnecting: () => stopCountdown?.(),
  }
}
