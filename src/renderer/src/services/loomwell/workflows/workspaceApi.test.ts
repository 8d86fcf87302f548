/*
 * Gives `result` an answer with one odd row in `activities` and one in the history's items, and
 * expects everything else back unchanged.
 */
import { expect, it } from 'vitest'
import { createWorkflowWorkspaceApi } from './workspaceApi'

it('reads a result although one of its steps cannot be read', async () => {
  const answer = {
    workflow_run_id: 'run',
    workflow_id: 'prices',
    title: 'Prices',
    final_message: 'Three offers are too high.',
    activities: [{ path: 'company/Offers.md' }, { path: 5 }],
    work_history: { version: 1, items: [{ text: 'Compared' }, 'odd'] },
  }
  // Ignores path and options, so the test covers the reading of answers alone.
  const fetchLoomwellJson = async <T>() => answer as T
  expect(await createWorkflowWorkspaceApi({ fetchLoomwellJson }, 2).result('run')).toEqual({
    ...answer,
    activities: [{ path: 'company/Offers.md' }],
    work_history: { version: 1, items: [{ text: 'Compared' }] },
  })
})
