/*
 * Shows the pending drafts as a list, with buttons that commit or discard all of them at once
 * above it and an Edit and a Commit button in each row. Nothing is stored here: reviews, unsaved
 * selectors and progress come in as props, and each click goes out through a callback that names
 * the agent by its selector. A row derives its status from its review together with the unsaved
 * set, and the same set blocks committing. When a row goes away, the keyboard focus is handed on,
 * for which the lookup is exported so that the open form can use it too.
 */
import { counted } from '@shared/text/counted'
import { FilePen } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import type { AgentDraft } from '@renderer/services/loomwell/agents/agentRecords'
import { draftMark } from '../catalogue/agentRecord'
import './AgentDraftPanel.css'
import { ChangeList } from './ChangeList'
import type { ShownChange } from './changes'

/** A draft beside the agent as it is committed. */
export interface DraftReview {
  /**
   * Identifies the agent in the callbacks, in the unsaved set and in `committing`; the list itself
   * is keyed by the draft's id.
   */
  readonly selector: string
  readonly draft: AgentDraft
  /**
   * Empty for a draft that does not differ from its agent; the row then says so in place of the
   * diff.
   */
  readonly changes: readonly ShownChange[]
  /** This very draft could not be committed. */
  readonly hasFailed: boolean
}

interface AgentDraftPanelProps {
  /** The agents whose forms hold more than their drafts. */
  unsaved: ReadonlySet<string>
  /** Null while nobody knows them. */
  reviews: readonly DraftReview[] | null
  /** The agent whose draft is being committed, or "all". */
  committing: string | null
  /**
   * True while the discarding itself runs, not while people are still asked to confirm it.
   */
  isDiscarding: boolean
  onEdit(selector: string): void
  /**
   * Nothing is returned to wait for: progress comes back through `committing`, a failure through
   * the `hasFailed` of the review.
   */
  onCommit(selector: string): void
  onCommitAll(): void
  onDiscardAll(): void
  /** Stands below the drafts: what became of the last change. */
  children: ReactNode
}

/** A commit would leave out what people have typed, and take the draft from the list that reminds them of it. */
const UNSAVED = 'has unsaved changes. Edit it first, then update or discard it.'

/** The drafts that wait to be committed, each with what it changes. */
export function AgentDraftPanel(props: AgentDraftPanelProps) {
  const { unsaved, committing, isDiscarding, children } = props
  // Lets the list and the count work before the reviews are known. From here on an unknown list
  // looks like an empty one, so whatever must tell them apart reads `props.reviews`.
  const reviews = props.reviews ?? []
  const { onEdit, onCommit, onCommitAll, onDiscardAll } = props
  // Unknown reviews count as busy, so both header buttons wait instead of acting on drafts that
  // nobody has seen yet.
  const isBusy = committing !== null || isDiscarding || !props.reviews
  // Null gives undefined here, which is not 0, so the note that there are no drafts does not
  // appear while they are still being loaded.
  const isEmpty = props.reviews?.length === 0
  const count = counted(reviews.length, 'pending draft')
  return (
    <section className="agent-drafts" aria-label="Agent drafts">
      <PanelHeader title="Drafts" subtitle={props.reviews && count}>
        <Button
          variant="ghost"
          aria-label="Discard all drafts"
          loading={isDiscarding}
          disabled={isEmpty && 'There are no drafts.'}
          waiting={isBusy}
          onClick={onDiscardAll}
        >
          Discard all
        </Button>
        <ConsentButton
          subject={reviews.map(({ draft }) => draftMark(draft)).join()}
          variant={reviews.length > 0 ? 'primary' : 'secondary'}
          aria-label="Commit all drafts"
          loading={committing === 'all'}
          disabled={isEmpty ? 'There are no drafts.' : unsaved.size > 0 && `A draft ${UNSAVED}`}
          waiting={isBusy}
          onClick={onCommitAll}
        >
          Commit all
        </ConsentButton>
      </PanelHeader>
      <div className="draft-list">
        {isEmpty && (
          <EmptyNote icon={<FilePen />} title={<b>No pending drafts.</b>}>
            What you or the Builder change of an agent waits here until you commit it.
          </EmptyNote>
        )}
        {reviews.map((review) => (
          <Draft key={review.draft.id} {...{ review, unsaved, committing, onEdit, onCommit }} />
        ))}
      </div>
      {children}
    </section>
  )
}

/** Where the keyboard goes on when a draft has gone; without drafts, the Builder is next. */
export const findNextDraft = () =>
  document.querySelector<HTMLElement>('.draft-list button:enabled') ??
  document.querySelector<HTMLElement>('.agent-builder textarea')

/**
 * Picks one status where several may hold, the most pressing first. A draft that is invalid and
 * also has unsaved changes reads "Unsaved changes"; once its commit has failed, it reads "Commit
 * failed" whatever else is true of it.
 */
function statusOf(
  { draft, hasFailed }: DraftReview,
  isUnsaved: boolean,
): { text: string; isWarning: boolean } {
  if (hasFailed) return { text: 'Commit failed', isWarning: true }
  if (isUnsaved) return { text: 'Unsaved changes', isWarning: true }
  // Comes after the unsaved check because the validation was made of the draft, not of what is
  // still in the form. Any status other than "invalid" or "valid" falls through to the plain
  // "Draft" below.
  if (draft.validation_status === 'invalid') return { text: 'Needs changes', isWarning: true }
  return {
    text: draft.validation_status === 'valid' ? 'Ready to commit' : 'Draft',
    isWarning: false,
  }
}

/**
 * One row of the list. An unsaved form blocks its Commit button, while Edit stays open as the way
 * out of that state; the validation status changes the label and its colour but not the buttons.
 */
function Draft({
  review,
  unsaved,
  committing,
  onEdit,
  onCommit,
}: Pick<AgentDraftPanelProps, 'unsaved' | 'committing' | 'onEdit' | 'onCommit'> & {
  review: DraftReview
}) {
  const { selector, draft, changes } = review
  const { name, description, draft_version, validation_errors } = draft
  const status = statusOf(review, unsaved.has(selector))
  // The inner function is the cleanup, and with no dependencies it runs when the row goes away,
  // for instance after its commit. The next target is looked up at that moment; looked up on
  // mount, it could be a button that has gone since.
  useEffect(() => () => recoverFocus(findNextDraft()), [])
  return (
    <Disclosure
      className="agent-draft"
      label={
        <>
          <b>{name || 'Unnamed agent'}</b>
          <span>Draft version {draft_version}</span>
          <em className={status.isWarning ? 'is-warning' : undefined}>{status.text}</em>
        </>
      }
    >
      <div className="agent-draft-body">
        {description && <p>{description}</p>}
        {changes.length > 0 ? (
          <ChangeList label="Draft diff" changes={changes} />
        ) : (
          <p>No changes yet.</p>
        )}
        {validation_errors && validation_errors.length > 0 && (
          <div role="alert">
            {validation_errors.map(({ field, message }, index) => (
              <FormMessage key={index}>{field ? `${field}: ${message}` : message}</FormMessage>
            ))}
          </div>
        )}
        <div>
          <Button aria-label={`Edit ${name || 'agent'} draft`} onClick={() => onEdit(selector)}>
            Edit
          </Button>
          <ConsentButton
            subject={draftMark(draft)}
            aria-label={`Commit ${name || 'agent'} draft`}
            loading={committing === selector}
            disabled={unsaved.has(selector) && `This draft ${UNSAVED}`}
            onClick={() => onCommit(selector)}
          >
            Commit
          </ConsentButton>
        </div>
      </div>
    </Disclosure>
  )
}
