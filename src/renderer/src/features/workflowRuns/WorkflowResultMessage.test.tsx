/*
 * Renders a finished run and checks that a notification it sent is listed in its work history. The
 * entry is looked for after the click on "Work history".
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { WorkflowResultMessage } from './WorkflowResultMessage'

it('tells of the notifications that a run has sent', () => {
  const result = {
    workflow_run_id: 'run',
    workflow_id: 'workflow',
    title: 'Prices',
    final_message: 'Done.',
    activities: [{ type: 'notification_sent', notification_id: 'note' }],
  }
  render(<WorkflowResultMessage result={result} />)
  fireEvent.click(screen.getByRole('button', { name: 'Work history' }))
  expect(screen.getByText('Notification sent')).toBeDefined()
})
