/*
 * Connects the alert engine to the program: sessions say who is signed in, the clock ticks once a
 * minute, and alerts go out as system notifications. Sleep discards what the engine knows, and
 * waking fetches it afresh. The function that start returns undoes all of this.
 */
import { join } from 'node:path'
import type { HostNotifications, HostPower } from '@loomwell/desktop-host'
import type { Startable } from '@shared/startable'
import { every, type Clock } from '@shared/time/clock'
import type { Instances } from '../instances'
import { httpJson } from '../loomwellClient/transport'
import { createAlertEngine, type AlertIdentity } from './alertEngine'
import { LEDGER_FILE, openAlertLedger } from './alertLedger'
import { MINUTE } from './calendar'

export interface CalendarAlertsDeps {
  instances: Pick<Instances, 'roster' | 'sessions'>
  notifications: HostNotifications
  power: HostPower
  clock: Clock
  dataDirectory: string
}

/** Announces calendar events before they begin. */
export function createCalendarAlerts(deps: CalendarAlertsDeps): Startable {
  const { instances, notifications, power, clock, dataDirectory } = deps
  const { roster, sessions } = instances

  // Gives null unless address, user and token are all known; the engine then drops or skips that
  // instance.
  function identity(instanceId: string): AlertIdentity | null {
    const baseUrl = roster.find(instanceId)?.baseUrl
    const userId = sessions.getSessionUser(instanceId)?.id
    const accessToken = sessions.getSessionAccessToken(instanceId)
    return baseUrl && userId && accessToken ? { baseUrl, userId, accessToken } : null
  }

  return {
    start() {
      // Without notifications nothing is fetched, and the ledger file is not opened either.
      if (!notifications.isSupported) return () => {}
      const engine = createAlertEngine({
        now: clock.now,
        identity,
        request: ({ baseUrl, accessToken }, path) =>
          httpJson(baseUrl, 'GET', path, { accessToken, clock }),
        ledger: openAlertLedger(join(dataDirectory, LEDGER_FILE)),
        notify: (title, body) => void notifications.show({ title, body }),
      })
      const wake = () => {
        // Replaces every watch, so an answer still on its way from before lands in an object that
        // is no longer used.
        engine.invalidate()
        for (const { id } of roster.instances) {
          engine.available(id)
          // Needed for watches that available leaves as they are. If available has just made a new
          // one, its fetch is running and this call returns at once.
          void engine.refresh(id)
        }
      }
      for (const { id } of roster.instances) engine.available(id)
      // The engine stops last, when no session change or timer can add a watch to it any more.
      const endings = [
        sessions.onSessionAvailabilityChanged(engine.available),
        every(clock, MINUTE, engine.tick),
        power.onSuspend(engine.invalidate),
        power.onResume(wake),
        engine.stop,
      ]
      return () => endings.forEach((end) => end())
    },
  }
}
