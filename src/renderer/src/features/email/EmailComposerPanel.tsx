import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import type { EmailComposer } from './createEmailComposer'
import type { ReviewedDraft } from './createReviewedDraft'
import { EmailDraftCard } from './EmailDraftCard'
import './EmailComposerPanel.css'

const PROVIDERS = new Map([
  ['gmail', 'Gmail'],
  ['outlook', 'Outlook'],
])

interface EmailComposerPanelProps {
  composer: EmailComposer
  /** Where people go on who have not opened it themselves. */
  findPage(): HTMLElement | null
}

/** The e-mails that an agent has prepared in a chat, one at a time, beside it. */
export function EmailComposerPanel({ composer, findPage }: EmailComposerPanelProps) {
  const { status, drafts, activeIndex, error, keepsEdits, takesFocus } = useStore(composer.store)
  const draft = status === 'open' ? drafts[activeIndex] : undefined
  const panel = useRef<HTMLDivElement>(null)
  const reviewed = useRef(draft?.id)
  useFocusReturn(findPage)

  // What somebody writes while the e-mails are on their way must not end up in one of them.
  useEffect(() => {
    if (!takesFocus) return
    document.addEventListener('input', composer.settleFocus)
    return () => document.removeEventListener('input', composer.settleFocus)
  }, [takesFocus, composer])

  // Whatever was pressed has gone with the e-mail before.
  useEffect(() => {
    // The next ones are still being read.
    if (!draft) return
    const isNext = reviewed.current !== undefined && reviewed.current !== draft.id
    reviewed.current = draft.id
    if (isNext) recoverFocus(panel.current?.querySelector('.email-fields input'))
  }, [draft])

  return (
    <div ref={panel} className="email-composer" onFocus={composer.settleFocus}>
      <PanelHeader
        title="Compose email"
        subtitle={draft ? <Provider draft={draft} /> : 'Email'}
        close={{ label: 'Close email composer', tooltip: 'Close', onClick: composer.close }}
      >
        {draft && drafts.length > 1 && (
          <div className="email-navigation" role="group" aria-label="Draft navigation">
            <IconButton
              variant="borderless"
              size="xs"
              aria-label="Previous draft"
              disabled={activeIndex === 0 && 'This is the first draft.'}
              onClick={() => composer.show(activeIndex - 1)}
            >
              <ChevronLeft />
            </IconButton>
            <span>{`${activeIndex + 1} / ${drafts.length}`}</span>
            <IconButton
              variant="borderless"
              size="xs"
              aria-label="Next draft"
              disabled={activeIndex === drafts.length - 1 && 'This is the last draft.'}
              onClick={() => composer.show(activeIndex + 1)}
            >
              <ChevronRight />
            </IconButton>
          </div>
        )}
      </PanelHeader>
      {error && (
        <ErrorBanner message={error}>
          <Button onClick={composer.open}>Reload</Button>
        </ErrorBanner>
      )}
      {status === 'loading' && (
        <p className="email-waiting" role="status">
          Loading drafts…
        </p>
      )}
      {status === 'unavailable' && !error && (
        <p className="email-waiting">
          No active review drafts are available. Drafts may have expired, been sent, or been
          discarded.
        </p>
      )}
      {draft && (
        <EmailDraftCard
          key={draft.id}
          draft={draft}
          keepsEdits={keepsEdits}
          takesFocus={takesFocus}
          onReload={composer.reload}
          onSend={() => void composer.send(draft)}
          onDiscard={() => void composer.discard(draft)}
        />
      )}
    </div>
  )
}

function Provider({ draft }: { draft: ReviewedDraft }) {
  const provider = useStore(draft.store, (state) => state.draft.provider)
  return PROVIDERS.get(provider) ?? 'Email'
}
