import { fireEvent, render, screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { MarkdownMessage } from '../MarkdownMessage'

// The page of these tests has no typefaces.
Object.defineProperty(document, 'fonts', { value: { ready: Promise.resolve() } })

/**
 * The final line feed lets two diagrams be joined, each fence on its own line.
 */
const diagram = (source: string) => `\`\`\`mermaid\n${source}\n\`\`\`\n`
const drawings = () => document.querySelectorAll('.mermaid-diagram svg').length

test('a diagram is drawn once its description can no longer grow', async () => {
  const settled = diagram('flowchart LR\n A --> B')
  const { rerender } = render(
    <MarkdownMessage text={{ settled: `${settled}${settled}`, end: '' }} />,
  )
  await vi.waitFor(() => expect(drawings()).toBe(1))
  // The second diagram ends the text that may still grow, so it waits although its fence is
  // closed.
  expect(screen.getAllByText('Rendering diagram…')).toHaveLength(1)
  rerender(<MarkdownMessage text={settled + settled} />)
  await vi.waitFor(() => expect(drawings()).toBe(2))
})

test('a faulty diagram says why it is not drawn, and what was written', async () => {
  render(<MarkdownMessage text={diagram('flowchart LR\n A -->')} />)
  // The s flag lets the pattern run across the line breaks of the message.
  await screen.findByText(/^Unable to render Mermaid diagram: .*Expected a node id/s)
  expect(screen.getByText(/A -->$/).tagName).toBe('CODE')
})

test('a diagram opens over the page, to be enlarged from the keyboard', async () => {
  render(<MarkdownMessage text={diagram('flowchart LR\n A --> B')} />)
  // The button exists only once the drawing does, hence the wait.
  fireEvent.click(await screen.findByRole('button', { name: 'Expand Mermaid diagram' }))
  const viewer = within(screen.getByRole('dialog', { name: 'Expanded Mermaid diagram' }))
  const controls = within(viewer.getByRole('toolbar', { name: 'Diagram viewer controls' }))
  const close = controls.getByRole('button', { name: 'Close expanded diagram' })
  expect(document.activeElement).toBe(close)
  const enlarge = controls.getByRole<HTMLButtonElement>('button', { name: 'Zoom in' })
  // Twelve steps of 0.25 lead from 1 to the limit of 4.
  for (let step = 0; step < 12; step++) fireEvent.click(enlarge)
  expect(enlarge.getAttribute('aria-disabled')).toBe('true')
  fireEvent.keyDown(close, { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
})
