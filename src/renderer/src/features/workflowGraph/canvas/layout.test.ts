/*
 * Checks the layout of sample graphs: the exact place of each card in one with a loop, then the
 * column of an unreached step and a graph with only a trigger.
 */
import { expect, test } from 'vitest'
import { layoutWorkflowGraph } from './layout'
import { claims, manySteps, report } from './testing/samples'

test('puts each step one column behind those that lead to it', () => {
  // Columns are 512 apart. "send" and "skipped" share one, so they stand half a row of 220 above
  // and below the middle.
  expect(Object.fromEntries(layoutWorkflowGraph(report))).toEqual({
    monday: { x: 0, y: 0 },
    collect: { x: 512, y: 0 },
    write: { x: 1024, y: 0 }, // although a later step leads back to it
    approve: { x: 1536, y: 0 },
    send: { x: 2048, y: -110 },
    skipped: { x: 2048, y: 110 },
    sent: { x: 2560, y: 0 },
  })
})

test('puts what nothing leads to two columns to the right, and a trigger without steps at the start', () => {
  const places = layoutWorkflowGraph(claims)
  expect(places.get('survey')?.x).toBe((places.get('done')?.x ?? 0) + 2 * 512)
  expect([...layoutWorkflowGraph(manySteps(0))]).toEqual([['start', { x: 0, y: 0 }]])
})
