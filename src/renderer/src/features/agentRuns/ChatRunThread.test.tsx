/*
 * Follows one steering text through a run's changes of state: typed while running, hidden during
 * an approval, shown again, read-only once stopped, and still there after a new mount. The same
 * thread is rendered each time with another approval or status, and the drafts store outlives them
 * all.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { DraftsProvider } from '@renderer/services/drafts/useDraft'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { run as sampleRun, uuid } from '@renderer/services/loomwell/agentRuns/testing/sampleRuns'
import type { AgentRuns } from './agentRunsState'
import { ChatRunThread } from './ChatRunThread'

const run = sampleRun() as AgentRun
/**
 * Its run and turn ids are taken from the sample run, so the approval belongs to the run on show.
 */
const approval = {
  id: uuid(3),
  run_id: run.id,
  parent_turn_id: run.parent_turn_id,
  tool_call_id: 'call-1',
  action_hash: 'a',
  policy_generation: 1,
  safe_preview: { summary: 'Write to the makers' },
  state: 'pending',
}

it('keeps what was typed for a sub-agent while an approval takes its place, and when it closes', () => {
  // Created outside `thread`, so the renders share one store; a store made inside would be empty
  // again after the unmount.
  const drafts = createDrafts()
  // An empty object stands in for `runs` because the test types but never sends a message or
  // decides an approval.
  const thread = (waiting: typeof approval | null, status: AgentRun['status'] = 'running') => (
    <DraftsProvider value={drafts}>
      <ChatRunThread
        run={{ ...run, status }}
        runs={{} as AgentRuns}
        events={[]}
        approval={waiting}
        busy={null}
        links={{}}
      />
    </DraftsProvider>
  )
  // `queryByRole` gives null for a missing field where `getByRole` would throw, and the checks for
  // absence rely on that.
  const field = () => screen.queryByRole<HTMLInputElement>('textbox', { name: 'Steer sub-agent' })
  const { rerender, unmount } = render(thread(null))
  fireEvent.change(field() ?? document.body, { target: { value: 'Count returns, too' } })
  // Until all that is asked is read, there is nothing to say yes to.
  rerender(thread(null, 'waiting_for_approval'))
  expect(field()).toBeNull()
  rerender(thread(approval))
  expect(screen.getByRole('region', { name: 'Pending approval' }).textContent).toContain(
    'Write to the makers.',
  )
  expect(field()).toBeNull()
  rerender(thread(null))
  expect(field()?.value).toBe('Count returns, too')
  // Too late for this run, but not lost.
  rerender(thread(null, 'stopped'))
  // Read-only and not disabled, so the text can still be selected and copied.
  expect(field()).toMatchObject({ value: 'Count returns, too', disabled: false, readOnly: true })
  unmount()
  render(thread(null))
  expect(field()?.value).toBe('Count returns, too')
})
