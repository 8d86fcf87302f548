/*
 * Feeds a recorded run through workflowResultHistory and checks the rounds, ids and sequences that
 * come out.
 */
import { expect, it } from 'vitest'
import { workflowResultHistory } from './recordedWork'

const tool = { tool: 'readDocument' }
const words = { kind: 'assistant_text', text: 'I look at the prices.' }

it('parts the work of a run into rounds, and adds only outcomes that are certain', () => {
  const { items, presentation } = workflowResultHistory({
    workflow_run_id: 'run',
    workflow_id: 'workflow',
    title: 'Prices',
    final_message: 'Done.',
    work_history: { version: 1, items: [tool, words, tool, words, tool] },
    activities: [
      { type: 'file_change', action: 'deleted', path: 'a.md', filename: 'a.md' },
      { type: 'file_change', action: 'edited', path: 'b.md' },
      { type: 'notification_sent', notification_id: 'note' },
    ],
  })
  // A text belongs to the round it closes, so the texts at indexes 1 and 3 carry 0 and 1.
  expect(items.map(({ round }) => round)).toEqual([0, 0, 1, 1, 2, 2])
  // The deletion and the edit without a filename are dropped. The notification keeps its index 2
  // in the id, but takes sequence 6, right after the five work items.
  expect(items.at(-1)).toMatchObject({ id: 'run:outcome:2', sequence: 6 })
  expect(presentation?.lastRound).toBe(2)
})
