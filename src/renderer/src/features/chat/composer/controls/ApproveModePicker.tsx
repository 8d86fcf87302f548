/*
 * Shows the approval mode of the conversation as a list box button and passes a newly chosen mode
 * to the caller's onChange. The options are built anew on each render from the caller's helps and
 * the reason that blocks automatic approval, and the option that matches the mode supplies icon,
 * label and tooltip. The picker keeps no mode of its own, so the button changes only when the
 * caller passes another one.
 */
import { ShieldCheck, ShieldOff, Shield } from 'lucide-react'
import { ListBoxButton } from '@renderer/kit/controls/ListBoxButton'
import type { ApproveMode, ComposerApproval } from '../composerTypes'

const ICONS = { manual: Shield, auto_review: ShieldCheck, always: ShieldOff }

/** What a mode means where people talk of something else than in other chats. */
type ModeHelps = Partial<Record<ApproveMode, string>>

/**
 * Any reason other than null disables "Auto approve" and takes the place of its help, before a
 * help from the caller and before the default text.
 */
const approveModes = (autoApproveUnavailable: string | null, helps: ModeHelps) =>
  [
    {
      value: 'manual',
      label: 'Manual',
      help: helps.manual ?? 'Review controlled actions before they run',
    },
    {
      value: 'auto_review',
      label: 'Auto approve',
      help:
        autoApproveUnavailable ??
        helps.auto_review ??
        'Independent guard reviews every controlled action',
      disabled: autoApproveUnavailable !== null,
    },
    {
      value: 'always',
      label: 'Full access',
      help: 'Approval off; permissions still apply',
    },
  ] as const

interface ApproveModePickerProps extends ComposerApproval {
  helps?: ModeHelps
  onPendingChange?: (isPending: boolean) => void
}

/** How the actions of the agent are approved in this conversation. */
export function ApproveModePicker({
  mode,
  autoApproveUnavailable = null,
  disabled,
  waiting,
  onChange,
  helps = {},
  onPendingChange,
}: ApproveModePickerProps) {
  const options = approveModes(autoApproveUnavailable, helps)
  // A mode without an option falls back to the first one, Manual, for label, help and icon alike.
  const current = options.find(({ value }) => value === mode) ?? options[0]
  const Icon = ICONS[current.value]

  async function choose(chosen: ApproveMode) {
    // Without onChange nothing can be applied, so the list gets false. A failing onChange is not
    // caught here: the pending mark is taken back first, then the rejection goes on to the list
    // box button.
    if (!onChange) return false
    onPendingChange?.(true)
    try {
      await onChange(chosen)
      return true
    } finally {
      onPendingChange?.(false)
    }
  }

  return (
    <ListBoxButton
      label="Approve mode"
      buttonLabel={`Approve mode: ${current.label}`}
      className={mode === 'always' ? 'composer-choice composer-choice--warn' : 'composer-choice'}
      title={current.help}
      value={current.value}
      options={options}
      disabled={disabled}
      waiting={waiting}
      onChoose={choose}
    >
      <Icon />
      <span className="wide-only">{current.label}</span>
    </ListBoxButton>
  )
}
