import type { AlertLedger } from './alertLedger'
import { takeSnapshot, type CalendarEvent, type CalendarSnapshot } from './calendar'
import { dueEvents, startOf } from './dueEvents'

const MAX_TITLE_LENGTH = 200

/** Who is signed in on an instance now, read afresh whenever it is needed. */
export interface AlertIdentity {
  userId: string
  baseUrl: string
  accessToken: string
}

export interface AlertEngineDeps {
  now(): number
  identity(instanceId: string): AlertIdentity | null
  request(identity: AlertIdentity, path: string): Promise<unknown>
  ledger: AlertLedger
  notify(title: string, body: string): void
}

/** Watches the calendar of every signed-in user and announces each event once. */
export interface AlertEngine {
  /** Follows who is signed in on the instance. */
  available(instanceId: string): void
  refresh(instanceId: string): Promise<void>
  /** Announces what begins soon, then looks at every calendar again. */
  tick(): void
  /** Forgets what the calendars looked like, also what is still on its way. */
  invalidate(): void
  stop(): void
}

interface CalendarWatch {
  userId: string
  baseUrl: string
  isFetching: boolean
  snapshot: CalendarSnapshot | null
}

export function createAlertEngine(deps: AlertEngineDeps): AlertEngine {
  const { now, ledger } = deps
  const watches = new Map<string, CalendarWatch>()

  /** Who is signed in, as long as that is the user whom the watch was made for. */
  function identityOf(instanceId: string, { userId, baseUrl }: CalendarWatch) {
    const identity = deps.identity(instanceId)
    return identity?.userId === userId && identity.baseUrl === baseUrl ? identity : null
  }

  function available(instanceId: string) {
    const identity = deps.identity(instanceId)
    const watch = watches.get(instanceId)
    if (!identity) {
      watches.delete(instanceId)
    } else if (!watch || !identityOf(instanceId, watch)) {
      const { userId, baseUrl } = identity
      watches.set(instanceId, { userId, baseUrl, isFetching: false, snapshot: null })
      void refresh(instanceId)
    }
  }

  async function refresh(instanceId: string) {
    const watch = watches.get(instanceId)
    if (!watch || watch.isFetching) return
    watch.isFetching = true
    const request = async (path: string) => {
      const identity = watches.get(instanceId) === watch && identityOf(instanceId, watch)
      if (!identity) throw new Error('Calendar session ended')
      return deps.request(identity, path)
    }
    // Old news could announce what was moved or cancelled. The next minute brings another try.
    watch.snapshot = await takeSnapshot(request, now()).catch(() => null)
    watch.isFetching = false
  }

  function check() {
    for (const [instanceId, watch] of watches) {
      if (!watch.snapshot || !identityOf(instanceId, watch)) continue
      for (const event of dueEvents(watch.snapshot, now())) announce(instanceId, watch, event)
    }
  }

  function announce(instanceId: string, { baseUrl, userId }: CalendarWatch, event: CalendarEvent) {
    const start = startOf(event)
    const key = JSON.stringify([instanceId, baseUrl, userId, event.source_id, event.id, start])
    if (ledger.has(key)) return
    try {
      ledger.add(key, start, now())
    } catch {
      // Rather late than twice: the next check tries again.
      return
    }
    const time = new Date(start).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
    deps.notify(`Starting soon: ${event.title}`.slice(0, MAX_TITLE_LENGTH), `Starts at ${time}`)
  }

  return {
    available,
    refresh,
    tick() {
      check()
      for (const instanceId of watches.keys()) void refresh(instanceId)
    },
    invalidate() {
      for (const [instanceId, watch] of watches) {
        watches.set(instanceId, { ...watch, isFetching: false, snapshot: null })
      }
    },
    stop: () => watches.clear(),
  }
}
