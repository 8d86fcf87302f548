import { filledText, having, wholeNumber, type Checked } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import type { Session } from '@shared/session'
import type { ValueStorage } from '@renderer/kit/lib/storedValues'

const isPendingConfirmation = having({
  id: filledText,
  version: wholeNumber(1),
  base_revision: wholeNumber(),
})
/** A draft that somebody has confirmed, and nobody knows yet whether the deployment has carried it out. */
export type PendingConfirmation = Checked<typeof isPendingConfirmation>

const KEYS = 'loomwell.access.confirm.v1:'
const PENDING = 'loomwell.access.pending.v1:'

/**
 * The request keys of pending confirmations, kept as long as the window, also over a reload. Whatever cannot be
 * read or written is an error: a key that is lost could carry out a change twice.
 */
export function createRetainedConfirmations(session: Session, storage: () => ValueStorage) {
  const deployment = session.instanceId ?? new URL(session.apiBase).origin
  const scope = [session.userId, deployment].map((part) => `${encodeURIComponent(part)}:`).join('')
  const nameOf = ({ id, version }: Pick<PendingConfirmation, 'id' | 'version'>) =>
    `${scope}${id}:${version}`

  const keyOf = (draft: PendingConfirmation) => storage().getItem(KEYS + nameOf(draft))

  function read(name: string): PendingConfirmation {
    const pending = parseJson(storage().getItem(name) ?? '')
    if (!isPendingConfirmation(pending) || name !== PENDING + nameOf(pending) || !keyOf(pending)) {
      throw new Error('A pending confirmation cannot be read.')
    }
    const { id, version, base_revision } = pending
    return { id, version, base_revision }
  }

  return {
    keyOf,
    list(): PendingConfirmation[] {
      const values = storage()
      const names = Array.from({ length: values.length }, (_, index) => values.key(index) ?? '')
      return names.filter((name) => name.startsWith(PENDING + scope)).map(read)
    },
    retain(draft: PendingConfirmation, key: string) {
      const { id, version, base_revision } = draft
      storage().setItem(KEYS + nameOf(draft), key)
      storage().setItem(PENDING + nameOf(draft), JSON.stringify({ id, version, base_revision }))
    },
    release(draft: PendingConfirmation) {
      storage().removeItem(KEYS + nameOf(draft))
      storage().removeItem(PENDING + nameOf(draft))
    },
  }
}
