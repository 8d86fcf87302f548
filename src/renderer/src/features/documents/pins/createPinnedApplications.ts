/*
 * Keeps the pinned applications of a person in step with the deployment while showing changes
 * before they are answered. The store is derived from two parts: the confirmed pins, and the
 * pending changes by path laid over them. A change enters pending, is published, and then waits
 * its turn in a serial queue; success updates the confirmed pins, and either outcome removes the
 * pending entry and publishes again. Loading takes the first turn in that queue, so a list read
 * late cannot overwrite a newer change.
 */
import { createSerialQueue } from '@shared/async/queue'
import { recordOf, textOf } from '@shared/json/records'
import { lastSegment } from '@shared/text/pathSegments'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { localValues, type StoredValues } from '@renderer/kit/lib/storedValues'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import type { PinnedApplication } from './pinnedApplication'
import { uploadLegacyApplications } from './uploadLegacyApplications'

const DEFAULT_ICON = 'layout-dashboard'

type NewPin = Pick<PinnedApplication, 'path' | 'title' | 'icon'> & { documentId?: string }

/** What one person keeps on the rail of one deployment. Changes show at once, and go again when it refuses them. */
export interface PinnedApplications {
  readonly store: ReadableStore<readonly PinnedApplication[]>
  /** A path has one pin: pinning it again changes that one. */
  pinApplication(pin: NewPin): Promise<PinnedApplication>
  renameApplication(id: string, title: string): Promise<PinnedApplication>
  unpinApplication(id: string): Promise<void>
  /** The document of a pin has been found under another id. */
  healDocumentId(id: string, documentId: string): void
}

/**
 * An entry without an id or a path is dropped, since nothing could address it. Other gaps are
 * filled: a missing title becomes the path, a missing position 0.
 */
function parsePinnedApplication(value: unknown): PinnedApplication | null {
  const { id, path, title, icon, position, document_id } = recordOf(value)
  if (typeof id !== 'string' || typeof path !== 'string') return null
  return {
    id,
    path,
    title: textOf(title) || path,
    icon: textOf(icon) || DEFAULT_ICON,
    position: typeof position === 'number' ? position : 0,
    documentId: textOf(document_id) ?? null,
  }
}

export function createPinnedApplications(
  { transport, session, clock }: Pick<Connection, 'transport' | 'session' | 'clock'>,
  values: StoredValues = localValues,
): PinnedApplications {
  const { runCommand } = transport
  const store = createStore<readonly PinnedApplication[]>()(() => [])
  const inTurn = createSerialQueue()
  /** As the deployment has them. */
  let confirmed: readonly PinnedApplication[] = []
  /** What is to become of a path; null when its pin goes. Undoing one change leaves the others alone. */
  const pending = new Map<string, PinnedApplication | null>()

  function publish() {
    // A null in pending adds nothing here, yet its path still hides the confirmed pin below. That
    // is how a removal shows before it is answered.
    const changed = Array.from(pending.values()).flatMap((pin) => pin ?? [])
    const others = confirmed.filter(({ path }) => !pending.has(path))
    // The true replaces the state. Merging, the default for objects, would turn the array into a
    // plain object.
    store.setState(
      [...changed, ...others].sort((one, other) => one.position - other.position),
      true,
    )
  }

  // Replaces the pin of a path, or removes it when no pin is given. It does not publish; the
  // callers see to that.
  function confirm(path: string, pin?: PinnedApplication) {
    confirmed = [...confirmed.filter((each) => each.path !== path), ...(pin ? [pin] : [])]
  }

  /** Shows the change until the deployment has answered. */
  async function change<T>(
    path: string,
    wanted: PinnedApplication | null,
    send: () => Promise<T>,
  ): Promise<T> {
    // This and the publish run before the first await, so the store has changed by the time the
    // caller gets its promise.
    pending.set(path, wanted)
    publish()
    try {
      return await inTurn(send)
    } finally {
      // Compared by identity: if the same path was changed again in the meantime, the entry
      // belongs to the later change and must stay. Pinning and at once unpinning a page leaves the
      // null in place when the pin is answered.
      if (pending.get(path) === wanted) pending.delete(path)
      // After a failure the confirmed pins were never touched, so publishing without the entry is
      // the whole undo.
      publish()
    }
  }

  async function upsert(pin: PinnedApplication): Promise<PinnedApplication> {
    const { documentId, path, title, icon, position } = pin
    const sent = { documentId, path, title, icon, position }
    const stored = parsePinnedApplication(await runCommand('loomwell_pinned_apps_upsert', sent))
    // Thrown before confirm, so an unreadable answer undoes the change just as a refusal does.
    if (!stored) throw new InvalidAnswerError('The deployment sent an unexpected answer.')
    confirm(path, stored)
    return stored
  }

  async function pinApplication({ documentId, path, title, icon }: NewPin) {
    const pins = store.getState()
    const known = pins.find((pin) => pin.path === path)
    // New pins go above the topmost one. With no pins the first gets -1, the next -2; a path that
    // is already pinned keeps its position.
    const first = pins.length > 0 ? Math.min(...pins.map(({ position }) => position)) : 0
    // The made-up id serves only until the answer brings the real one. Pending changes go by path,
    // so the switch of ids does not disturb them.
    const wanted: PinnedApplication = {
      id: known?.id ?? `__optimistic__${clock.now()}`,
      documentId: documentId ?? null,
      path,
      title: title.trim() || lastSegment(path) || 'Untitled',
      icon: icon.trim() || DEFAULT_ICON,
      position: known?.position ?? first - 1,
    }
    return change(path, wanted, () => upsert(wanted)).catch((failure: unknown) => {
      const message = '[pinned-apps] pinApplication failed — rolled back optimistic insert'
      console.error(message, failure)
      throw failure
    })
  }

  async function load() {
    // Comes before the list is read, so that pins handed over here are already in it.
    await uploadLegacyApplications(transport, values, session.signal)
    const answer = await readUntilAnswered(
      () => runCommand('loomwell_pinned_apps_list', {}),
      session.signal,
      clock,
    )
    // Any other answer leaves the confirmed pins as they are.
    if (Array.isArray(answer))
      confirmed = answer.flatMap((pin) => parsePinnedApplication(pin) ?? [])
    publish()
  }

  // A deployment that refuses the list has no pins to show.
  void inTurn(load).catch(() => undefined)

  const pinWith = (id: string) => store.getState().find((pin) => pin.id === id)

  return {
    store,
    pinApplication,
    async renameApplication(id, title) {
      const pin = pinWith(id)
      if (!pin) throw new Error('Pinned application not found.')
      // Pinning the same path again changes its title and keeps its position. A blank title falls
      // back to the last segment of the path.
      return pinApplication({ ...pin, documentId: pin.documentId ?? undefined, title })
    },
    async unpinApplication(id) {
      const path = pinWith(id)?.path
      if (path === undefined) return
      try {
        await change(path, null, async () => {
          // A pin that was only just made has its own id by now.
          const stored = confirmed.find((pin) => pin.path === path)
          // Looked up when the turn comes, after earlier changes have been answered. If the pin
          // itself was refused there is nothing to delete, and the removal still succeeds.
          if (stored) await runCommand('loomwell_pinned_apps_delete', { id: stored.id })
          confirm(path)
        })
      } catch (failure) {
        const message = '[pinned-apps] unpinApplication failed — rolled back optimistic remove'
        console.error(message, failure)
        throw failure
      }
    },
    healDocumentId(id, documentId) {
      const pin = confirmed.find((each) => each.id === id)
      // A pin that is not confirmed yet is left alone, and a repeated call with the same id sends
      // nothing.
      if (!pin || pin.documentId === documentId) return
      const healed = { ...pin, documentId }
      confirm(pin.path, healed)
      publish()
      // Skipped when the path has been confirmed anew or removed since, as the healed object is
      // then gone from the list and sending it would bring back old values. A failure is only
      // logged, and the new document id stays in place for this session.
      void inTurn(async () => {
        if (confirmed.includes(healed)) await upsert(healed)
      })
        .then(publish)
        .catch((failure: unknown) =>
          console.warn('[pinned-apps] healDocumentId upsert failed (non-blocking)', failure),
        )
    },
  }
}
