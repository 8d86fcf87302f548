import type { ReactNode, RefObject } from 'react'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'

interface ClearChatDialogProps {
  ariaLabel: string
  /** The Builder works, and its chat cannot be cleared meanwhile. */
  isWorking: boolean
  busy: boolean
  /** Why the chat was not cleared. */
  error: string
  returnFocusRef?: RefObject<HTMLElement | null>
  onConfirm(): void
  onClose(): void
  /** What becomes of the conversation. */
  children: ReactNode
}

/** Why a conversation with a Builder cannot be cleared now. */
export const whyNotCleared = (isWorking: boolean, isEmpty: boolean) =>
  (isWorking && 'The Builder is at work. Stop it first.') ||
  (isEmpty && 'There is nothing to clear yet.')

/** Asks before a conversation with a Builder goes. */
export const ClearChatDialog = ({ error, isWorking, children, ...props }: ClearChatDialogProps) => (
  <ConfirmDialog
    {...props}
    title="Clear chat"
    confirmLabel="Confirm"
    disabled={whyNotCleared(isWorking, false)}
    details={error && <FormMessage role="alert">{error}</FormMessage>}
  >
    {children}
  </ConfirmDialog>
)
