/*
 * Asks before a trashed item is restored to its original path, and then sends the restore. A
 * conflict, known from the entry at the start or learned from the answer, blocks Recover and
 * offers to move the item elsewhere. Other failures show as an error and leave Recover usable for
 * another try. On success the path goes to onRecovered, and the owner has to take the dialog away.
 */
import { type RefObject, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { localFormat } from '@renderer/kit/lib/localFormat'
import {
  createTrashClient,
  type TrashEntry,
} from '@renderer/services/loomwell/knowledge/trashClient'
import {
  failureMessage,
  formatLoomwellError,
  LoomwellHttpError,
} from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import './RecoverConfirmModal.css'

interface RecoverConfirmModalProps {
  connection: Connection
  name: string
  trashEntry: TrashEntry
  returnFocusRef: RefObject<HTMLElement | null>
  /** Gets the path at which the item is again. */
  onRecovered(path: string): void
  onMoveInstead(): void
  onClose(): void
}

/** Why an item cannot go back to where it was. */
type Conflict = 'occupied' | 'forbidden'

const CONFLICTS: Partial<Record<number, Conflict>> = { 409: 'occupied', 403: 'forbidden' }

const day = localFormat({ month: 'short', day: 'numeric' })

/**
 * A time that cannot be parsed gives a date whose getTime is NaN; its text is then shown as it
 * came.
 */
function formatShortDate(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : day.format(date)
}

/** Says where an item goes back to, before it does. */
export function RecoverConfirmModal({
  connection,
  name,
  trashEntry,
  returnFocusRef,
  onRecovered,
  onMoveInstead,
  onClose,
}: RecoverConfirmModalProps) {
  const { trashEntryId, originalPath, trashedAt, purgeAfter, destinationOccupied } = trashEntry
  // The entry is read for this at mount only; later changes come from recover. A conflict known
  // from the start has no message yet, so the dialog uses its own sentence.
  const [conflict, setConflict] = useState<Conflict | null>(destinationOccupied ? 'occupied' : null)
  const [conflictMessage, setConflictMessage] = useState('')
  const [error, setError] = useState('')
  const [isConfirming, setIsConfirming] = useState(false)

  async function recover() {
    // Nothing here clears a conflict, so once there is one, recover sends nothing more.
    if (isConfirming || conflict) return
    setError('')
    setIsConfirming(true)
    try {
      onRecovered(await createTrashClient(connection.transport).restoreTrashEntry(trashEntryId))
    } catch (failure) {
      // Failures that are no LoomwellHttpError count as 0, which CONFLICTS does not hold. They end
      // up as a plain error, just as a 500 does, while a 409 becomes 'occupied'.
      const status = failure instanceof LoomwellHttpError ? failure.httpStatus : 0
      const found = CONFLICTS[status]
      if (found) {
        setConflict(found)
        // If this comes out empty, the dialog falls back on its own sentence for the conflict.
        setConflictMessage(failureMessage(failure, ''))
      } else setError(formatLoomwellError(failure))
      // Reset on failure only. After a success the dialog stays busy, so a second press cannot
      // send the restore again.
      setIsConfirming(false)
    }
  }

  return (
    <AppModal
      ariaLabel={`Recover ${name}`}
      title={`Recover “${name}”`}
      closeOnBackdrop
      returnFocusRef={returnFocusRef}
      onClose={isConfirming ? undefined : onClose}
    >
      <p>This item will be restored to</p>
      <code className="recover-path">{originalPath}</code>
      <p className="recover-dates">
        Trashed {formatShortDate(trashedAt)} · deleted for good {formatShortDate(purgeAfter)}
      </p>
      {conflict && (
        <div className="recover-conflict" role={conflict === 'forbidden' ? 'alert' : 'status'}>
          <p>
            {conflictMessage ||
              (conflict === 'occupied'
                ? `Something already exists at "${originalPath}". Recovering here isn’t possible until that’s resolved.`
                : 'You no longer have write access to the original location.')}
          </p>
          <Button onClick={onMoveInstead}>Move to… instead</Button>
        </div>
      )}
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <div className="app-modal-actions">
        <Button waiting={isConfirming} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant="primary"
          disabled={conflict && 'It can’t go back there. Move it elsewhere instead.'}
          loading={isConfirming}
          onClick={() => void recover()}
        >
          Recover
        </Button>
      </div>
    </AppModal>
  )
}
