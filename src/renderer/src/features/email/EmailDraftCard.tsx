import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { MarkdownMessage } from '@renderer/features/markdown'
import { Button } from '@renderer/kit/controls/Button'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import {
  isBusy,
  isClosed,
  type ReviewedDraft,
  type ReviewedDraftState,
} from './createReviewedDraft'
import { AddFile, AttachmentChip } from './EmailAttachments'
import { EmailBodyEditor } from './EmailBodyEditor'
import { EmailFrame, hasColours } from './EmailFrame'
import { isEdited } from './draftText'
import { CHANGED_ELSEWHERE } from './emailDraftErrors'

interface EmailDraftCardProps {
  draft: ReviewedDraft
  /** Whether the deployment keeps edits, files and signatures. */
  keepsEdits: boolean
  takesFocus: boolean
  onReload(): void
  onSend(): void
  onDiscard(): void
}

const FIELDS = [
  { field: 'to', label: 'To', example: 'to@example.com' },
  { field: 'cc', label: 'Cc', example: 'cc@example.com' },
  { field: 'bcc', label: 'Bcc', example: 'bcc@example.com' },
  { field: 'subject', label: 'Subject', example: 'Subject' },
] as const

const lacksSignature = ({ draft: { provider, signatureState } }: ReviewedDraftState) =>
  provider === 'gmail' && (signatureState === 'unavailable' || signatureState === 'legacy')

/** Why the e-mail can't be sent until its person does something. */
function whyNotSent(state: ReviewedDraftState, keepsEdits: boolean): string | false {
  if (state.hasConflict) return CHANGED_ELSEWHERE
  if (state.hasFailed) return state.error
  return keepsEdits && lacksSignature(state) && 'Gmail signature unavailable.'
}

/** One e-mail that an agent has prepared: to be read, changed, and sent or discarded. */
export function EmailDraftCard({
  draft,
  keepsEdits,
  takesFocus,
  onReload,
  onSend,
  onDiscard,
}: EmailDraftCardProps) {
  const state = useStore(draft.store)
  const { edits, hasConflict, hasFailed, error, isSaving, isSending } = state
  const cannotEdit = isClosed(state)
  const cannotChange = isBusy(state)
  const foot = useRef<HTMLElement>(null)
  const plainBody = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    if (takesFocus) plainBody.current?.focus()
  }, [takesFocus])

  /** The button that was pressed goes with what it did: the keyboard goes on where a second press does no harm. */
  async function thenGoOn(change: Promise<void>) {
    await change
    nextFrame(() => recoverFocus(foot.current?.querySelector('[type="file"] + button')))
  }

  return (
    <>
      {hasConflict ? (
        <ErrorBanner message={CHANGED_ELSEWHERE}>
          <Button onClick={onReload}>Reload</Button>
        </ErrorBanner>
      ) : (
        error && (
          <ErrorBanner message={error}>
            {hasFailed && (
              <Button onClick={() => void draft.save()}>
                {isEdited(state) ? 'Try again' : 'Dismiss'}
              </Button>
            )}
          </ErrorBanner>
        )
      )}
      <div className="email-fields">
        {FIELDS.map(({ field, label, example }) => (
          <label key={field}>
            <span>{label}</span>
            <input
              type="text"
              value={edits[field]}
              placeholder={example}
              disabled={cannotEdit}
              autoComplete="off"
              spellCheck={field === 'subject'}
              onChange={({ target }) => draft.edit({ [field]: target.value })}
            />
          </label>
        ))}
      </div>
      {keepsEdits ? (
        <div className="email-scroll">
          <EmailBodyEditor
            value={edits.body}
            isWaiting={cannotEdit}
            takesFocus={takesFocus}
            onChange={(body) => draft.edit({ body })}
          />
          <EmailSignature
            state={state}
            isWaiting={cannotChange}
            onRetry={() => thenGoOn(draft.refreshSignature())}
          />
        </div>
      ) : (
        <div className="email-scroll email-scroll--plain">
          <label>
            <span>Body</span>
            <textarea
              ref={plainBody}
              rows={11}
              value={edits.body}
              placeholder="Email body (markdown)"
              disabled={cannotEdit}
              onChange={({ target }) => draft.edit({ body: target.value })}
            />
          </label>
          {state.previewHtml && (
            <EmailFrame
              title={`Email preview: ${edits.subject || 'Draft'}`}
              what="This preview"
              html={state.previewHtml}
            />
          )}
        </div>
      )}
      {keepsEdits && state.draft.attachments.length > 0 && (
        <ul className="email-attachments" aria-label="Attachments">
          {state.draft.attachments.map((attachment) => (
            <AttachmentChip
              key={attachment.id}
              attachment={attachment}
              isWaiting={cannotChange}
              onRemove={() => void thenGoOn(draft.detach(attachment.id))}
            />
          ))}
        </ul>
      )}
      <footer ref={foot} className="email-foot">
        <Button
          variant="ghost"
          aria-label="Discard draft"
          waiting={cannotChange}
          onClick={onDiscard}
        >
          Discard
        </Button>
        <span role="status">{isSaving && 'Saving…'}</span>
        {keepsEdits && <AddFile state={state} isWaiting={cannotChange} onAdd={draft.attach} />}
        <ConsentButton
          subject={[state.arrivals, ...state.draft.attachments.map(({ id }) => id)].join()}
          variant="primary"
          size="md"
          aria-label={`Send email to ${edits.to}`}
          disabled={!cannotChange && whyNotSent(state, keepsEdits)}
          waiting={cannotChange}
          onClick={onSend}
        >
          {isSending ? 'Sending…' : 'Send'}
        </ConsentButton>
      </footer>
    </>
  )
}

interface EmailSignatureProps {
  state: ReviewedDraftState
  isWaiting: boolean
  onRetry(): Promise<void>
}

function EmailSignature({ state, isWaiting, onRetry }: EmailSignatureProps) {
  const { signaturePreviewHtml, signatureState } = state.draft
  if (signaturePreviewHtml) {
    return (
      <div className="email-signature">
        {hasColours(signaturePreviewHtml) ? (
          <EmailFrame
            title="Read-only email signature"
            what="This signature"
            html={signaturePreviewHtml}
          />
        ) : (
          // A blank line would begin another text.
          <MarkdownMessage
            text={signaturePreviewHtml.replace(/\s*\n\s*/g, ' ')}
            preserveSourceText
          />
        )}
        <small>Signature from Gmail · read-only</small>
      </div>
    )
  }
  if (signatureState === 'unsupported')
    return <p className="email-signature">Outlook signatures are not available in Loomwell.</p>
  if (!lacksSignature(state)) return null
  return (
    <p className="email-signature">
      Gmail signature unavailable.{' '}
      <Button variant="link" waiting={isWaiting} onClick={() => void onRetry()}>
        Try again
      </Button>
    </p>
  )
}
