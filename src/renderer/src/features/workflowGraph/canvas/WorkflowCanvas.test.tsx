/*
 * Renders a chain of 20,000 steps, far above the canvas's limit of 500, and expects a note in
 * place of the drawing.
 */
import { render, screen } from '@testing-library/react'
import { it } from 'vitest'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { WorkflowCanvas } from './WorkflowCanvas'

it('says so instead of drawing a workflow that would keep the window busy', () => {
  const graph: WorkflowGraph = {
    name: 'Endless',
    trigger: { id: 'start', type: 'webhook' },
    nodes: Array.from({ length: 20_000 }, (_, n) => ({
      id: `${n}`,
      type: 'agent',
      agent: { instructions: '' },
      next: `${n + 1}`,
    })),
  }
  render(<WorkflowCanvas graph={graph} selectedNodeId={null} onSelectNode={() => {}} />)
  // `getByText` throws when the text is missing, so this line is the whole check.
  screen.getByText('This Workflow has too many steps to be drawn.')
})
