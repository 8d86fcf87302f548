/*
 * Collects changes of tool server connections in memory, oldest first. Recording a person's own
 * change reduces the server to its name, host and whether it has headers, and passes that on to be
 * added with an id, a time and defaults.
 */
import { isoTime, type DeploymentClock } from '../clock.ts'
import { newId } from '../ids.ts'
import type { Person } from './people.ts'

/** A change of a connection to a tool server. Addresses are kept without their path, credentials not at all. */
interface ConnectionEvent {
  id: string
  occurred_at: string
  actor_name: string | null
  server_label: string
  shared: boolean
  event_type: string
  host: string | null
  authentication: string | null
}

export interface ConnectionLog {
  readonly events: ConnectionEvent[]
  add(event: Partial<ConnectionEvent>, actor: Person | null): void
  /** Somebody has changed their own connection. */
  record(
    event_type: string,
    server: { name: string; url: string | null; headers: object },
    actor: Person,
  ): void
}

export function createConnectionLog(clock: DeploymentClock): ConnectionLog {
  const events: ConnectionEvent[] = []
  const log: ConnectionLog = {
    events,
    // The given members come last and override any default, even id and time.
    add: (event, actor) =>
      void events.push({
        id: newId(),
        occurred_at: isoTime(clock.now()),
        actor_name: actor?.full_name ?? null,
        server_label: 'Tools',
        shared: false,
        event_type: 'connection_created',
        host: null,
        authentication: null,
        ...event,
      }),
    // A null address stays null, and one that cannot be parsed throws before anything is logged.
    // Headers are only counted; their names and values are not kept.
    record: (event_type, { name, url, headers }, actor) =>
      log.add(
        {
          event_type,
          server_label: name,
          host: url && new URL(url).host,
          authentication: Object.keys(headers).length > 0 ? 'Headers' : null,
        },
        actor,
      ),
  }
  return log
}
