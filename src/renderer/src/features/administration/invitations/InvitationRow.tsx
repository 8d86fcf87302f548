/*
 * Draws one invitation with its code, state, expiry and a menu to copy, resend or revoke it. What
 * the row offers follows from two separate values: the invite's own status and the delivery state
 * of its email. Resending goes straight to `retry`, or first through DuplicateRiskDialog when the
 * invite requires an acknowledgement. The changes themselves come in as props, so the row keeps no
 * more than the open dialog and the copied mark.
 */
import { useEffect, useState } from 'react'
import { RowActionsMenu } from '@renderer/kit/controls/RowActionsMenu'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { copyText } from '@renderer/kit/lib/copyText'
import { dateOnly } from '@renderer/kit/lib/dateAndTime'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import type { AdminInvite } from '@renderer/services/loomwell/admin/adminRecords'
import { DuplicateRiskDialog } from './DuplicateRiskDialog'
import { deliveryOf } from './inviteTexts'
import type { InviteChanges } from './useInviteChanges'

const COPIED_MS = 1500
/**
 * Also decides which delivery states can be retried at all: a state without a label here hides the
 * menu entry. 'pending' means the email's delivery, not the status of the invite.
 */
const RETRY_LABELS = new Map([
  ['manual', 'Send email'],
  ['uncertain', 'Send again'],
  ['failed', 'Retry email'],
  ['pending', 'Retry email'],
])
const DELIVERY_NOTES = new Map([
  ['failed', 'Invite created, but email was not sent.'],
  ['uncertain', 'The first message may have arrived.'],
])

interface InvitationRowProps extends InviteChanges {
  invite: AdminInvite
  isNew: boolean
}

export function InvitationRow({ invite, isNew, isSaving, retry, revoke }: InvitationRowProps) {
  const [hasCopied, copyCode] = useCopiedMark(invite.invite_key ?? '')
  const [isAsking, setIsAsking] = useState(false)
  const delivery = deliveryOf(invite)
  // Both retrying and revoking depend on this. A retry that is not possible is hidden, while
  // 'Revoke' stays visible but disabled, with the reason.
  const isPending = invite.status === 'pending'
  const retryLabel = RETRY_LABELS.get(delivery)
  const code = `Code ${invite.invite_key ?? ''}${hasCopied ? ' · Copied' : ''}`

  return (
    <PersonRow
      email={invite.invited_email}
      detail={[code, invite.created_by && `by ${invite.created_by}`].filter(Boolean).join(' · ')}
      note={DELIVERY_NOTES.get(delivery)}
      isNew={isNew}
    >
      <div className="invitation-state">
        <StatusPill tone={toneOf(isPending, delivery)}>{plainWords(invite.status)}</StatusPill>
        <small>{delivery === 'manual' ? 'Code only' : `Email ${delivery}`}</small>
      </div>
      <span className="invitation-expiry">{expiryOf(invite)}</span>
      <RowActionsMenu
        label={`Actions for invite to ${invite.invited_email}`}
        actions={[
          { label: 'Copy invite code', onSelect: copyCode },
          {
            label: retryLabel ?? '',
            hidden: !retryLabel || !isPending || !invite.email_can_retry,
            waiting: isSaving,
            // Retries at once unless the first email may already have arrived; then the dialog
            // opens and nothing is sent yet.
            onSelect: () =>
              invite.email_requires_duplicate_acknowledgement
                ? setIsAsking(true)
                : void retry(invite),
          },
          {
            label: 'Revoke',
            danger: true,
            disabled: !isPending && 'Only a pending invite can be revoked.',
            waiting: isSaving,
            onSelect: () => void revoke(invite),
          },
        ]}
      />
      {isAsking && (
        <DuplicateRiskDialog
          address={invite.invited_email}
          isSaving={isSaving}
          onSend={() => {
            setIsAsking(false)
            // The `true` passes on the acknowledgement just given in the dialog; the direct retry
            // from the menu leaves it out.
            void retry(invite, true)
          }}
          onClose={() => setIsAsking(false)}
        />
      )}
    </PersonRow>
  )
}

/**
 * An invite that is no longer pending stays neutral even if its email failed, since nothing is
 * left to do about it.
 */
function toneOf(isPending: boolean, delivery: string) {
  if (!isPending) return 'neutral'
  return delivery === 'failed' ? 'warn' : 'good'
}

/**
 * Without a readable expiry the place stays blank, where formatting an invalid date would fail or
 * show nonsense.
 */
function expiryOf({ expires_at }: AdminInvite): string {
  const time = new Date(expires_at ?? '')
  return Number.isNaN(time.getTime()) ? '' : `Expires ${dateOnly.format(time)}`
}

/** Says for a moment that the text was copied. */
function useCopiedMark(text: string): [hasCopied: boolean, copy: () => void] {
  // A counter rather than a flag, so that copying again restarts the timer. Copies at 0 ms and
  // 1000 ms take it from 1 to 2; the effect clears the first timer, and the mark goes at 2500 ms.
  // Setting a flag to true twice would not run the effect again.
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copies])
  // A failed copy resets the counter, so the mark of an earlier success does not seem to confirm
  // it.
  return [
    copies > 0,
    () =>
      void copyText(text).then(
        () => setCopies((count) => count + 1),
        () => setCopies(0),
      ),
  ]
}
