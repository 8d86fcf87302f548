import { CircleAlert, CircleCheck, Info, X } from 'lucide-react'
import { type ReactNode, useSyncExternalStore } from 'react'
import { Button } from '../controls/Button'
import { IconButton } from '../controls/IconButton'
import { Spinner } from '../controls/Spinner'
import './Toaster.css'
import { toast as windowToasts, type Toast, type ToastStore, type ToastVariant } from './toastStore'

const VARIANT_ICONS: Record<ToastVariant, ReactNode> = {
  success: <CircleCheck />,
  error: <CircleAlert />,
  info: <Info />,
  loading: null,
}

/** Draws the window's notices; mounted once, at the root of the workspace. */
export function Toaster({ store = windowToasts }: { store?: ToastStore }) {
  const toasts = useSyncExternalStore(store.subscribe, store.getToasts)
  if (toasts.length === 0) return null
  return (
    <section className="lw-toast-region" aria-label="Notifications">
      {toasts.map((toast) => (
        <ToastNotice key={toast.id} toast={toast} onDismiss={() => store.dismiss(toast.id)} />
      ))}
    </section>
  )
}

function ToastNotice({ toast, onDismiss }: { toast: Toast; onDismiss: () => void }) {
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
      <IconButton
        className="lw-toast-close"
        size="xs"
        variant="borderless"
        aria-label="Dismiss notification"
        title="Dismiss notification"
        onClick={onDismiss}
      >
        <X />
      </IconButton>
    </div>
  )
}
