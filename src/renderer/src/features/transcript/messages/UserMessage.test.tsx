/*
 * Tests editing a sent prompt through the rendered message, with real change and key events. Each
 * test opens the editor with the edit button, types, presses a key and then looks at what the
 * handler got or what the field still holds.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { UserMessage } from './UserMessage'
import { workflowPromptContext } from './workflowPrompt'

/**
 * The suffix that names a workflow. The editor must hide it, and sending must put it back.
 */
const REFERENCE = `\n\n${workflowPromptContext({
  workflow_id: '0b9e7c52-8a1d-4e3f-b6d4-72e95a1c866f',
  title: 'Weekly report',
  source_path: null,
})}`
const editButton = () => screen.queryByRole<HTMLButtonElement>('button', { name: 'Edit message' })
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const press = (key: string, more = {}) =>
  act(async () => fireEvent.keyDown(field(), { key, ...more }))
const openEditor = () => fireEvent.click(editButton() ?? document.body)

function renderMessage(onEdit?: (text: string) => boolean | Promise<boolean>) {
  render(<UserMessage text={`Add a chart${REFERENCE}`} canEdit onEdit={onEdit} />)
  openEditor()
}

it('sends an edited prompt with the workflows that it was about', async () => {
  const onEdit = vi.fn(() => true)
  renderMessage(onEdit)
  expect(field().value).toBe('Add a chart')
  // 'Add a chart' has 11 characters, so the caret stands at its end.
  expect([field().selectionStart, document.activeElement]).toEqual([11, field()])
  expect(screen.queryByText('Weekly report')).toBeTruthy()
  type('  Add two charts\n')
  await press('Enter', { shiftKey: true })
  // This Enter belongs to an input method that is still composing a character, so it must not
  // send.
  await press('Enter', { isComposing: true })
  expect(onEdit).not.toHaveBeenCalled()
  await press('Enter')
  expect(onEdit.mock.calls).toEqual([[`Add two charts${REFERENCE}`]])
  expect(document.activeElement).toBe(editButton())
})

it.each([
  ['refused', () => false],
  ['failed', () => Promise.reject(new Error('offline'))],
])('keeps the text of an edit that was %s', async (_, onEdit) => {
  renderMessage(onEdit)
  type('Add two charts')
  await press('Enter')
  expect(field().value).toBe('Add two charts')
  expect(field().readOnly).toBe(false)
})

// The padded text equals the prompt once trimmed, so Enter closes the editor just as Escape does.
it.each([
  ['Escape', 'Add two charts'],
  ['Enter', ' Add a chart '],
])('leaves a prompt alone with %s after %j', async (key, text) => {
  const onEdit = vi.fn(() => true)
  renderMessage(onEdit)
  type(text)
  await press(key)
  expect(onEdit).not.toHaveBeenCalled()
  openEditor()
  expect(field().value).toBe('Add a chart')
  // Enter on blank text neither sends nor closes.
  type('  ')
  await press('Enter')
  expect(field().value).toBe('  ')
})
