import type { HostNotifications, HostPower } from '@loomwell/desktop-host'
import type { Clock } from '@shared/time/clock'
import type { Instances } from '../instances'

/** Announces calendar events before they begin. */
export interface CalendarAlerts {
  startCalendarAlerts(): void
  stopCalendarAlerts(): void
}

export interface CalendarAlertsDeps {
  instances: Pick<Instances, 'roster' | 'sessions'>
  notifications: HostNotifications
  power: HostPower
  clock: Clock
  dataDirectory: string
}

/** This build announces none. */
export const createCalendarAlerts = (_deps: CalendarAlertsDeps): CalendarAlerts => ({
  startCalendarAlerts() {},
  stopCalendarAlerts() {},
})
