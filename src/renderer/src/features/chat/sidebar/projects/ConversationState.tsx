/*
 * Renders the small marks beside a conversation's title: an unsent draft, the status of the chat
 * and the date of its last update. A status is looked up in a table for its icon and texts, and
 * the marks share one component that makes an icon readable to assistive technology.
 * ConversationRow uses that component for its calendar mark too.
 */
import { CircleAlert, Pencil } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SidebarStatus } from '../../threads/chatThread'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { localFormat } from '@renderer/kit/lib/localFormat'

/**
 * The Record type makes a new SidebarStatus fail to compile until it has an entry here. Two
 * entries share the same dot; their labels and the class made from the status tell them apart.
 */
const STATUS_MARKS: Record<SidebarStatus, { icon: ReactNode; label: string; tooltip: string }> = {
  streaming: { icon: <Spinner />, label: 'Chat is streaming', tooltip: 'Streaming' },
  waiting: {
    icon: <span className="conversation-dot" />,
    label: 'Chat is waiting for approval',
    tooltip: 'Waiting for approval',
  },
  error: { icon: <CircleAlert />, label: 'Chat has an error', tooltip: 'Error' },
  'done-unread': {
    icon: <span className="conversation-dot" />,
    label: 'Chat has new completed response',
    tooltip: 'New response',
  },
}

interface ConversationStateProps {
  /**
   * Left out when there is nothing to report; the mark is then not rendered.
   */
  status?: SidebarStatus
  hasDraft: boolean
  updatedAt: string
}

/** What there is to know of a chat before it is opened. */
export const ConversationState = ({ status, hasDraft, updatedAt }: ConversationStateProps) => (
  <>
    {hasDraft && (
      <ConversationMark label="Unsent draft">
        <Pencil />
      </ConversationMark>
    )}
    {status && <StatusMark status={status} />}
    <time className="conversation-date">{shortDate(updatedAt)}</time>
  </>
)

function StatusMark({ status }: { status: SidebarStatus }) {
  const { icon, label, tooltip } = STATUS_MARKS[status]
  return (
    <ConversationMark label={label} tooltip={tooltip} variant={status}>
      {icon}
    </ConversationMark>
  )
}

interface ConversationMarkProps {
  label: string
  tooltip?: string
  variant?: string
  children: ReactNode
}

/**
 * The role "img" makes the label stand for whatever icon is inside. Without a tooltip the label
 * serves as one, so "Unsent draft" is both.
 */
export const ConversationMark = ({
  label,
  tooltip = label,
  variant = 'plain',
  children,
}: ConversationMarkProps) => (
  <span
    className={`conversation-mark conversation-mark--${variant}`}
    role="img"
    aria-label={label}
    title={tooltip}
  >
    {children}
  </span>
)

/**
 * Made once for all rows. It asks for no year.
 */
const dates = localFormat({ month: 'short', day: 'numeric' })

/** Empty for what is no time. */
function shortDate(time: string): string {
  const date = new Date(time)
  // An unreadable string gives a Date whose time is NaN. The check comes before formatting, as
  // Intl formatters throw a RangeError for such a date.
  return Number.isNaN(date.getTime()) ? '' : dates.format(date)
}
