/*
 * Checks where the keyboard focus goes in the settings frame: on Escape, on a change of section,
 * and when the focused row disappears. Each test renders the frame with plain children and
 * compares the text of the focused element, so the names of sections and buttons must differ.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { User } from 'lucide-react'
import { expect, it, vi } from 'vitest'
import type { SettingsSection } from './sections'
import { SettingsFrame } from './SettingsFrame'

const section = (label: string): SettingsSection => ({
  id: label,
  label,
  caption: label,
  icon: User,
  load: () => Promise.resolve(() => null),
})
const profile = section('Profile')
const chat = section('Chat')

const page = (active: SettingsSection, onClose = vi.fn()) => (
  <SettingsFrame
    title="Settings"
    groups={[{ label: 'Account', sections: [profile, chat] }]}
    active={active}
    onChoose={vi.fn()}
    onClose={onClose}
  >
    <input aria-label={`Name in ${active.label}`} />
    <button type="button">Save</button>
  </SettingsFrame>
)
/**
 * An input has no text content, so a focus that stayed in the text box would read as an empty
 * string here.
 */
const focused = () => document.activeElement?.textContent

it.each(['textbox', 'button'])(
  'closes by Escape, but leaves a half-filled form first: %s',
  (role) => {
    const onClose = vi.fn()
    render(page(profile, onClose))
    fireEvent.input(screen.getByRole('textbox'), { target: { value: 'Maria' } })
    // The name picks the form's own field or button, whatever other buttons the frame shows.
    const control = screen.getByRole(role, { name: /Name|Save/ })
    control.focus()
    fireEvent.keyDown(control, { key: 'Escape' })
    expect(onClose).not.toHaveBeenCalled()
    expect(focused()).toBe('Profile')
    // Sent from where the first Escape has put the focus; only this second one may close the
    // frame.
    fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Escape' })
    expect(onClose).toHaveBeenCalledOnce()
  },
)

it('leads the keyboard to a section that was opened from elsewhere', () => {
  const { rerender } = render(page(profile))
  screen.getByRole('textbox').focus()
  // Updates the mounted frame instead of mounting a new one, so the focus starts out in the old
  // section's field.
  rerender(page(chat))
  expect(focused()).toBe('Chat')
  rerender(page(profile))
  expect(focused()).toBe('Profile')
})

it('keeps the keyboard in its place when a row goes with what it did', async () => {
  const rows = (...names: string[]) => (
    <SettingsFrame
      title="Settings"
      groups={[]}
      active={profile}
      onChoose={vi.fn()}
      onClose={vi.fn()}
    >
      <button type="button">Add</button>
      <ul>
        {names.map((name) => (
          <li key={name}>
            <button type="button">{name}</button>
          </li>
        ))}
      </ul>
    </SettingsFrame>
  )
  const { rerender } = render(rows('One', 'Two', 'Three'))
  screen.getByText('Two').focus()
  rerender(rows('One', 'Three'))
  // Polls because the focus may move only after the render. The next row comes first, then the one
  // before when the last row goes, then "Add" when none is left.
  await expect.poll(focused).toBe('Three')
  rerender(rows('One'))
  await expect.poll(focused).toBe('One')
  rerender(rows())
  await expect.poll(focused).toBe('Add')
})
