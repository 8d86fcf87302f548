import { X } from 'lucide-react'
import { FocusScope } from '@radix-ui/react-focus-scope'
import {
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type Ref,
  type RefObject,
  useId,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { isComposing } from '../lib/isComposing'
import './AppModal.css'
import { classNames } from './classNames'
import { focusContainer, useHeldFocus, useReturnFocus } from './dialogFocus'
import { IconButton } from './IconButton'

export interface AppModalProps {
  ariaLabel: string
  title?: ReactNode
  /** `div` where the page behind already has the heading. */
  titleAs?: 'heading' | 'div'
  /** Lets a long title take several lines instead of being cut. */
  wrapTitle?: boolean
  description?: ReactNode
  icon?: ReactNode
  /** False where the content has a close button of its own. */
  hasHeader?: boolean
  /** Close button and Escape; without it the dialog cannot be dismissed from its frame. */
  onClose?: () => void
  closeLabel?: string
  closeOnBackdrop?: boolean
  /** False for what is lost with the dialog: then only its buttons close it. */
  closeOnEscape?: boolean
  dialogRef?: Ref<HTMLElement>
  /** Takes the focus on closing, when what opened the dialog is gone by then (an entry of a menu). */
  returnFocusRef?: RefObject<HTMLElement | null>
  className?: string
  children?: ReactNode
}

/**
 * The shell of every dialog. It keeps the focus inside and gives it back on closing. On opening, the
 * focus goes to the control with `autoFocus`, else to the dialog itself.
 */
export function AppModal({
  ariaLabel,
  title,
  titleAs = 'heading',
  wrapTitle = false,
  description,
  icon,
  hasHeader = true,
  onClose,
  closeLabel = 'Close',
  closeOnBackdrop = false,
  closeOnEscape = true,
  dialogRef,
  returnFocusRef,
  className,
  children,
}: AppModalProps) {
  const dialog = useRef<HTMLDivElement>(null)
  const descriptionId = useId()
  const returnFocus = useReturnFocus(dialog, returnFocusRef)
  useHeldFocus(dialog)
  const backdrop = useBackdropPress(closeOnBackdrop ? onClose : undefined)
  const Title = titleAs === 'div' ? 'div' : 'h2'

  function closeByKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    // An Escape in a dialog is never meant for the page behind it.
    event.stopPropagation()
    if (!onClose || !closeOnEscape) return
    event.preventDefault()
    onClose()
  }

  return createPortal(
    <div className="app-modal-backdrop" onKeyDown={closeByKey} {...backdrop}>
      <FocusScope
        asChild
        loop
        ref={dialog}
        onMountAutoFocus={focusContainer}
        onUnmountAutoFocus={returnFocus}
      >
        <section
          ref={dialogRef}
          className={classNames('app-modal', className)}
          role="dialog"
          aria-modal="true"
          aria-label={ariaLabel}
          aria-describedby={description ? descriptionId : undefined}
        >
          {hasHeader && (title || onClose) && (
            <div className="app-modal-header">
              {icon && <span className="app-modal-icon">{icon}</span>}
              <div className="app-modal-heading">
                {title && (
                  <Title
                    className={classNames('app-modal-title', wrapTitle && 'app-modal-title--wrap')}
                  >
                    {title}
                  </Title>
                )}
                {description && (
                  <p id={descriptionId} className="app-modal-description">
                    {description}
                  </p>
                )}
              </div>
              {onClose && (
                <IconButton
                  variant="borderless"
                  size="sm"
                  aria-label={closeLabel}
                  onClick={onClose}
                >
                  <X />
                </IconButton>
              )}
            </div>
          )}
          {/* A `footer` outside a section would be called the foot of the whole page. */}
          <section className="app-modal-content">{children}</section>
        </section>
      </FocusScope>
    </div>,
    document.body,
  )
}

/** Selecting text may begin in the dialog and end outside it: that is no press on the backdrop. */
function useBackdropPress(onPress: (() => void) | undefined) {
  const beganInside = useRef(false)
  return {
    onPointerDown(event: PointerEvent) {
      beganInside.current = event.target !== event.currentTarget
    },
    onClick(event: MouseEvent) {
      // Whatever the dialog was opened from is not clicked on with it.
      event.stopPropagation()
      if (event.target === event.currentTarget && !beganInside.current) onPress?.()
    },
  }
}
