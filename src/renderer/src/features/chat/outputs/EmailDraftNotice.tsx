import { Mail } from 'lucide-react'
import type { ChatMessage } from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { useEmailComposer } from '@renderer/services/workspace/emailComposer'
import './outputs.css'

const PREPARED = 'Prepared email draft:'
const EMAIL_TOOLS = new Set(['composeGmail', 'composeOutlook'])

type Activities = Exclude<ChatMessage, { kind: 'sent' }>['liveActivities']

/** Null when no e-mail was prepared; empty when nobody knows what it is about. */
export function emailDraftSubject(activities: Activities): string | null {
  const draft = activities?.find(
    ({ kind, tool }) => kind === 'tool_call' && EMAIL_TOOLS.has(tool ?? ''),
  )
  if (!draft) return null
  const start = draft.message.indexOf(PREPARED)
  return draft.message.slice(start < 0 ? 0 : start + PREPARED.length).trim()
}

interface EmailDraftNoticeProps {
  subject: string
  conversationId: string
}

/** Leads to the e-mail that an agent has prepared. */
export function EmailDraftNotice({ subject, conversationId }: EmailDraftNoticeProps) {
  const openComposer = useEmailComposer()
  return (
    <section className="message-output message-output--card" aria-label="Email draft">
      <Mail />
      <h3>Subject</h3>
      <b>{subject || 'Draft email'}</b>
      {openComposer && (
        <div className="message-output-actions">
          <Button onClick={() => openComposer(conversationId)}>Open composer</Button>
        </div>
      )}
    </section>
  )
}
