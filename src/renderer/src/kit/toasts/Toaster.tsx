/*
 * Draws the notices of a store and folds those that have no room into one last row. The store owns
 * the notices and their timers; the one state here is whether the list is open. While it is, the
 * store is held, so that nothing leaves under the reader, and folding it again starts each timer
 * anew. Dismissals go back to the store by id, and its change brings the next drawing.
 */
import { counted } from '@shared/text/counted'
import { CircleAlert, CircleCheck, Info, X } from 'lucide-react'
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { Button } from '../controls/Button'
import { IconButton } from '../controls/IconButton'
import { Spinner } from '../controls/Spinner'
import { shownToasts } from './shownToasts'
import './Toaster.css'
import { toast as windowToasts, type Toast, type ToastStore, type ToastVariant } from './toastStore'

/**
 * A loading notice has its spinner after the message instead, so it gets no icon in front.
 */
const VARIANT_ICONS: Record<ToastVariant, ReactNode> = {
  success: <CircleCheck />,
  error: <CircleAlert />,
  info: <Info />,
  loading: null,
}

/** Draws the window's notices; mounted once, at the root of the workspace. */
export function Toaster({ store = windowToasts }: { store?: ToastStore }) {
  const toasts = useSyncExternalStore(store.subscribe, store.getToasts)
  const [isOpen, setIsOpen] = useState(false)
  // Up to four notices come back as they are. Five give three rows and a last one that says "2
  // more notifications".
  const few = shownToasts(toasts)
  const hasRest = few.length < toasts.length
  // Set while rendering, so that the list closes as soon as everything fits. Otherwise it would
  // stay held, and the next crowd would appear already open.
  if (isOpen && !hasRest) setIsOpen(false)
  // Nothing goes while somebody reads it.
  useEffect(() => (isOpen ? store.hold() : undefined), [store, isOpen])
  // Has to come after the hooks, which must run in each render.
  if (toasts.length === 0) return null
  return (
    <section className="lw-toast-region" aria-label="Notifications">
      <div className={isOpen ? 'lw-toast-list is-open' : 'lw-toast-list'}>
        {(isOpen ? toasts : few).map((toast) => (
          <ToastNotice key={toast.id} toast={toast} onDismiss={() => store.dismiss(toast.id)} />
        ))}
      </div>
      {hasRest && (
        <ToastRest
          toasts={isOpen ? toasts : toasts.filter((toast) => !few.includes(toast))}
          isOpen={isOpen}
          onToggle={() => setIsOpen(!isOpen)}
          onDismiss={store.dismiss}
        />
      )}
    </section>
  )
}

interface ToastRestProps {
  /** All of them once they are open. */
  toasts: readonly Toast[]
  isOpen: boolean
  onToggle(): void
  onDismiss(id: string): void
}

/** Stands for the notices that have no room. */
function ToastRest({ toasts, isOpen, onToggle, onDismiss }: ToastRestProps) {
  // Counted from the notices passed in: the hidden ones while folded, the whole list once open.
  // The button below dismisses the same ones.
  const errors = toasts.filter(({ variant }) => variant === 'error').length
  const dismissLabel = isOpen ? 'Dismiss all notifications' : 'Dismiss these notifications'
  return (
    <div className="lw-toast">
      <span className="lw-toast-message">
        {toasts.length} {isOpen ? 'notifications' : 'more notifications'}
        {errors > 0 && ` · ${counted(errors, 'error')}`}
      </span>
      <Button size="xs" className="lw-toast-action" aria-expanded={isOpen} onClick={onToggle}>
        {isOpen ? 'Show fewer' : 'Show all'}
      </Button>
      <DismissButton
        label={dismissLabel}
        onClick={() => toasts.forEach(({ id }) => onDismiss(id))}
      />
    </div>
  )
}

function ToastNotice({ toast, onDismiss }: { toast: Toast; onDismiss: () => void }) {
  // An icon of its own wins over that of the variant; null counts as none given.
  const icon = toast.icon ?? VARIANT_ICONS[toast.variant]
  return (
    <div className={`lw-toast lw-toast--${toast.variant}`} role="status">
      {icon && <span className="lw-toast-icon">{icon}</span>}
      <span className="lw-toast-message">{toast.message}</span>
      {toast.action && (
        <Button size="xs" className="lw-toast-action" onClick={toast.action.onClick}>
          {toast.action.label}
        </Button>
      )}
      {toast.variant === 'loading' && <Spinner />}
      <DismissButton label="Dismiss notification" onClick={onDismiss} />
    </div>
  )
}

const DismissButton = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <IconButton
    className="lw-toast-close"
    size="xs"
    variant="borderless"
    aria-label={label}
    title={label}
    onClick={onClick}
  >
    <X />
  </IconButton>
)
