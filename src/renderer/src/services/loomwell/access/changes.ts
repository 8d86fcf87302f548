import { wholeNumber } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { openEventsSocket } from '../../sockets/eventsSocket'
import { eventsBackoffMs } from '../../sockets/waits'
import type { StreamContext } from '../streamContext'

export interface AccessSubscription {
  /** The access revision that the listener knows of. */
  revision: number
  /** Somebody's access has changed; null when changes were missed and nobody knows how many. */
  onChanged(revision: number | null): void
  /** The deployment tells of every change from now on, and there is none that the listener has missed. */
  onReady?(): void
}

const isRevision = wholeNumber()

/** Hears of every change of access on the session's deployment, until the returned function is called. */
export function subscribeToAccessChanges(
  { revision, onChanged, onReady }: AccessSubscription,
  { session, ...platform }: StreamContext,
): () => void {
  let known: number | null = revision
  /** Subscriptions that the deployment gave up before it told anything. */
  let failures = 0
  let end = open()

  function open() {
    return openEventsSocket(
      {
        session,
        subscription: () => ({
          channels: ['access'],
          cursors: known === null ? {} : { access: known },
        }),
        onAck({ cursors }) {
          const current = accessCursor(cursors)
          const before = known
          // Also a lower one: a deployment that was restored from a backup counts on from there.
          if (isRevision(current)) known = current
          if (before !== null && known !== before) onChanged(known)
          else onReady?.()
        },
        onHeartbeat({ cursors }) {
          failures = 0
          if (advance(accessCursor(cursors))) onChanged(known)
        },
        onSyncRequired: (channel) => {
          if (channel === 'access') resynchronize()
        },
        onEvent({ channel, type, cursor, payload }) {
          if (channel !== 'access') return
          if (type === 'access.sync_required') return resynchronize()
          if (type !== 'access.changed') return
          if (!isRevision(cursor) || !isRecord(payload) || payload.revision !== cursor) {
            return resynchronize()
          }
          failures = 0
          if (advance(cursor)) onChanged(cursor)
        },
      },
      platform,
    ).close
  }

  /** Returns whether the revision is newer than the last one. */
  function advance(candidate: unknown): boolean {
    if (!isRevision(candidate) || (known !== null && candidate <= known)) return false
    known = candidate
    return true
  }

  /** Subscribes anew, without a revision to go on from. Who cannot keep that up is asked less and less. */
  function resynchronize() {
    end()
    known = null
    const wait = failures === 0 ? 0 : eventsBackoffMs(failures - 1)
    failures += 1
    end = platform.clock.after(wait, () => {
      end = open()
    })
    onChanged(null)
  }

  return () => end()
}

const accessCursor = (cursors: unknown) => (isRecord(cursors) ? cursors.access : undefined)
