/*
 * Tests `NameField` through its one text box: typing is a change event, and saving is a submit
 * event that bubbles from the box to its form. `onClose` is a mock that takes nothing away, so the
 * field still gets events after it has closed.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { NameField, type NameFieldProps } from './NameField'

/**
 * `elsewhere` stands for a page around the field that listens for keys. `props` are spread last,
 * so an `onSave` given by a test replaces the mock returned here.
 */
function open(props: Partial<NameFieldProps> = {}) {
  const onSave = vi.fn(() => Promise.resolve())
  const onClose = vi.fn()
  const elsewhere = vi.fn()
  render(
    <div onKeyDown={elsewhere}>
      <NameField label="Name" name="Report" onSave={onSave} onClose={onClose} {...props} />
    </div>,
  )
  const field = screen.getByRole<HTMLInputElement>('textbox')
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  return { field, type, onSave, onClose, elsewhere }
}

it('keeps the name when Escape ends a composition, and takes the next Escape for itself', () => {
  const { field, type, onClose, elsewhere } = open()
  type('報告')
  fireEvent.keyDown(field, { key: 'Escape', isComposing: true })
  expect(onClose).not.toHaveBeenCalled()
  expect(field.value).toBe('報告')
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
  expect(elsewhere).not.toHaveBeenCalled()
})

it('saves a changed name once, also when the field loses the focus as it closes', async () => {
  const { field, type, onSave, onClose } = open({ savesOnBlur: true })
  type(' Minutes ')
  fireEvent.submit(field)
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  // The first submit has marked the field as closed, so this blur returns before it can save
  // again.
  fireEvent.blur(field)
  expect(onSave.mock.calls).toEqual([['Minutes']])
})

it('keeps what is typed while it cannot be saved', async () => {
  const { field, type, onClose } = open({
    refuse: (name) => (name ? '' : 'Enter a name.'),
    onSave: () => Promise.reject(new Error('That name is taken.')),
  })
  // `refuse` gets the trimmed name, here an empty one. Without `refuse` a blank name would close
  // the field.
  type(' ')
  fireEvent.submit(field)
  expect(screen.getByRole('alert').textContent).toBe('Enter a name.')
  type('Minutes')
  expect(screen.queryByRole('alert')).toBeNull()
  fireEvent.submit(field)
  await screen.findByText('That name is taken.')
  expect(field.value).toBe('Minutes')
  expect(onClose).not.toHaveBeenCalled()
})
