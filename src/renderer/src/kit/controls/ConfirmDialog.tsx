import { type ReactNode, type RefObject } from 'react'
import { AppModal } from './AppModal'
import { Button } from './Button'
import type { Pressable } from './pressable'

/** What keeps the action from being started is `disabled` or `waiting`. */
export interface ConfirmDialogProps extends Pressable {
  title: string
  ariaLabel?: string
  closeLabel?: string
  confirmLabel: string
  /** For what cannot be undone. */
  danger?: boolean
  /** The confirmed action is running: the dialog stays until it has ended. */
  busy?: boolean
  returnFocusRef?: RefObject<HTMLElement | null>
  onConfirm: () => void
  onClose: () => void
  /** What will happen, in one or two sentences. */
  children: ReactNode
  /** Lists and the like, below those sentences. */
  details?: ReactNode
}

/** Asks before something happens that is hard to take back. The focus starts on the harmless answer. */
export function ConfirmDialog({
  title,
  ariaLabel = title,
  closeLabel,
  confirmLabel,
  danger = false,
  disabled,
  waiting,
  busy = false,
  returnFocusRef,
  onConfirm,
  onClose,
  children,
  details,
}: ConfirmDialogProps) {
  return (
    <AppModal
      ariaLabel={ariaLabel}
      title={title}
      wrapTitle
      description={children}
      closeLabel={closeLabel}
      onClose={busy ? undefined : onClose}
      closeOnBackdrop
      returnFocusRef={returnFocusRef}
    >
      {details}
      <div className="app-modal-actions">
        <Button autoFocus waiting={busy} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant={danger ? 'danger' : 'primary'}
          loading={busy}
          disabled={disabled}
          waiting={waiting}
          onClick={onConfirm}
        >
          {confirmLabel}
        </Button>
      </div>
    </AppModal>
  )
}
