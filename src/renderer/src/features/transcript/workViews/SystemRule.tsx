import { classNames } from '@renderer/kit/controls/classNames'
import './SystemRule.css'

const RULE = /^\s*-{2,}\s*([^]*?)\s*-{2,}\s*$/

/** The label of a notice that parts a conversation, such as "--- Conversation Compacted ---". */
export function systemRuleLabel(text: string): string | undefined {
  const label = RULE.exec(text)?.[1]
  return label && /[^\s-]/.test(label) ? label : undefined
}

interface SystemRuleProps {
  label: string
  /** While what it tells of still goes on. */
  pulse?: boolean
}

/** Parts a conversation, and says why. */
export const SystemRule = ({ label, pulse = false }: SystemRuleProps) => (
  <div
    className={classNames('system-rule', pulse && 'system-rule--pulse')}
    role="separator"
    aria-label={label}
  >
    {label}
  </div>
)
