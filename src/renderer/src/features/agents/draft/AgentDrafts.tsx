/*
 * Switches between the list of drafts and the form of one of them, and runs what the list asks
 * for. Commits and discards go to the catalogue, whose store also reports what became of them;
 * kept here are just the agent being committed and the stage of discarding all. The list needs to
 * know which forms still hold typed text, so that is looked up again whenever the form closes or
 * the reviews change.
 */
import { useCallback, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import type { Connection } from '@renderer/services/session/connection'
import type { AgentBuilder } from '../builder/createAgentBuilder'
import type { AgentCatalogue } from '../catalogue/createAgentCatalogue'
import { useDraftReviews } from '../useAgentReviews'
import { AgentDraftPanel, type DraftReview } from './AgentDraftPanel'
import { AgentNotices } from './AgentNotices'
import type { NameOf } from './changes'
import { forgetUnsavedForm, hasUnsavedForm } from './createDraftEditor'
import { OpenDraftEditor } from './OpenDraftEditor'

interface AgentDraftsProps {
  connection: Connection
  catalogue: AgentCatalogue
  builder: AgentBuilder
  connectorName: NameOf
  /** The agent whose draft is open. */
  editing: string | null
  onEdit(selector: string): void
  onClose(): void
}

/** All drafts, or the form of one of them. */
export function AgentDrafts(props: AgentDraftsProps) {
  const { connection, catalogue, builder, connectorName, editing, onEdit, onClose } = props
  const reviews = useDraftReviews(catalogue, connectorName)
  const unsaved = useUnsavedForms(connection, reviews, editing)
  const isCommittingAll = useStore(catalogue.store, (state) => state.isCommittingAll)
  const [committing, setCommitting] = useState<string | null>(null)
  // Goes from null to "asking" when the dialog opens, to "running" when it is confirmed, and back
  // to null.
  const [discarding, setDiscarding] = useState<'asking' | 'running' | null>(null)
  // The open form is built anew when this function changes, so it has to stay the same between
  // renders. It reads the active chat when it is called, not when it is made.
  const builderChatId = useCallback(() => builder.store.getState().activeChatId, [builder])
  const notices = <AgentNotices catalogue={catalogue} reviews={reviews} />

  async function commit(selector: string) {
    setCommitting(selector)
    await catalogue.commitDraft(selector, builderChatId())
    // Clears the mark only if it is still this agent's. If B is committed while A is under way,
    // the end of A finds "B" here and leaves it alone.
    setCommitting((current) => (current === selector ? null : current))
  }
  async function discardAll() {
    setDiscarding('running')
    // What people have typed is forgotten only after the drafts are really gone; if discarding
    // does not succeed, their text stays.
    if (await catalogue.discardAll())
      await Promise.all([...unsaved].map((selector) => forgetUnsavedForm(connection, selector)))
    setDiscarding(null)
  }

  // Has to stand below all the hooks, since React needs them in the same order on each render. The
  // key gives each agent an editor of its own, so no state passes from one form to the next.
  if (editing !== null)
    return (
      <OpenDraftEditor
        key={editing}
        selector={editing}
        {...{ connection, catalogue, builderChatId, connectorName, onClose }}
      >
        {notices}
      </OpenDraftEditor>
    )
  return (
    <AgentDraftPanel
      reviews={reviews}
      unsaved={unsaved}
      committing={isCommittingAll ? 'all' : committing}
      isDiscarding={discarding === 'running'}
      onEdit={(selector) => {
        // List and form show the same notices, so an outcome from the list would otherwise still
        // stand in the form that opens.
        catalogue.clearOutcome()
        onEdit(selector)
      }}
      onCommit={(selector) => void commit(selector)}
      onCommitAll={() => void catalogue.commitAll(builderChatId())}
      onDiscardAll={() => setDiscarding('asking')}
    >
      {notices}
      {discarding !== null && (
        <ConfirmDialog
          title="Discard all drafts?"
          confirmLabel="Discard all"
          danger
          busy={discarding === 'running'}
          onConfirm={() => void discardAll()}
          onClose={() => setDiscarding(null)}
        >
          The agents stay as they are committed. What their drafts change is lost.
        </ConfirmDialog>
      )}
    </AgentDraftPanel>
  )
}

/** The agents whose forms were left, or killed, with something typed: their drafts are not all there is. */
function useUnsavedForms(
  connection: Connection,
  reviews: readonly DraftReview[] | null,
  editing: string | null,
): ReadonlySet<string> {
  const [unsaved, setUnsaved] = useState<ReadonlySet<string>>(new Set())
  useEffect(() => {
    // While a form is open, the list is not shown and its text may still change. Closing it
    // changes `editing`, which runs the effect again.
    if (editing !== null || !reviews) return
    // The lookups are not cancelled by this; a late answer is merely dropped, so it cannot
    // overwrite that of a newer run.
    const life = new AbortController()
    const look = async () => {
      const selectors = reviews.map(({ selector }) => selector)
      const found = await Promise.all(selectors.map((each) => hasUnsavedForm(connection, each)))
      // Answers stand in the order of the selectors: for a, b and c with true, false and true, the
      // set holds a and c.
      if (!life.signal.aborted) setUnsaved(new Set(selectors.filter((_, index) => found[index])))
    }
    void look()
    return () => life.abort()
  }, [connection, reviews, editing])
  return unsaved
}
