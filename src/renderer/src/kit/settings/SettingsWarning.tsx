/*
 * Shows a warning inline, with whichever of title, text, buttons and dismissal it is given. It
 * keeps no state: it goes when the parent stops rendering it.
 */
import { TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'

interface SettingsWarningProps {
  title?: string
  text?: string
  /** The way out. */
  children?: ReactNode
  /**
   * The label is what screen readers say; the tooltip stays "Dismiss". Left out, there is no
   * button to dismiss it.
   */
  dismiss?: { label: string; onDismiss(): void }
}

/** What may be wrong, said once and calmly. */
export const SettingsWarning = ({ title, text, children, dismiss }: SettingsWarningProps) => (
  <div className="settings-warning" role="note">
    <TriangleAlert />
    <div>
      {title && <b>{title}</b>}
      {text && <p>{text}</p>}
      {children && <div className="settings-warning-actions">{children}</div>}
    </div>
    {dismiss && (
      <IconButton
        variant="borderless"
        size="xs"
        aria-label={dismiss.label}
        title="Dismiss"
        onClick={dismiss.onDismiss}
      >
        <X />
      </IconButton>
    )}
  </div>
)
