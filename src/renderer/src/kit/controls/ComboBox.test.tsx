/*
 * Drives the combo box by typing, keys and mouse, and checks what is listed, what is chosen and
 * where the focus ends. The chosen value lives in a small wrapper, so a choice shows in the field
 * as it would in a form. Two cases look at the surroundings: Enter for a form, and Escape for a
 * dialog.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { describe, expect, it, vi } from 'vitest'
import { AppModal } from './AppModal'
import { ComboBox } from './ComboBox'

/**
 * Goes to whatever has the focus, as a real key would. Returns false when a handler prevented the
 * default action.
 */
const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })

describe('combo box', () => {
  const MODELS = [
    { value: 'gpt', label: 'GPT-4', hint: 'Cloud' },
    { value: 'west', label: 'Own', keywords: 'eu_west' },
    { value: 'small', label: 'Small' },
  ]

  function Models({ stacked }: { stacked?: boolean }) {
    const [value, setValue] = useState('west')
    return (
      <ComboBox
        ariaLabel="Model"
        options={MODELS}
        value={value}
        onChange={setValue}
        stacked={stacked}
      />
    )
  }

  function type(text: string) {
    fireEvent.change(screen.getByRole('combobox'), { target: { value: text } })
    // The text of an option is its label and hint run together, as in "GPT-4Cloud"; keywords are
    // not shown.
    return screen.queryAllByRole('option').map((option) => option.textContent)
  }

  it('finds options by their words in any order, through label, hint and keywords', () => {
    render(<Models />)
    expect(type('gpt 4')).toEqual(['GPT-4Cloud'])
    expect(type('4 gpt')).toEqual(['GPT-4Cloud'])
    // Matches the keyword "eu_west": neither case nor the kind of separator matters.
    expect(type('EU/west')).toEqual(['Own'])
    expect(type('nothing')).toEqual([])
    expect(screen.getByText('No matches')).toBeTruthy()
  })

  it('opens on the chosen option, wraps at the ends and chooses by Enter', () => {
    render(<Models />)
    const field = screen.getByRole<HTMLInputElement>('combobox')
    field.focus()
    // Only opens the list, on "Own" at index 1. The next press goes to index 2, and the one after
    // wraps to index 0, "GPT-4".
    press('ArrowDown')
    expect(screen.getAllByRole('option')).toHaveLength(3)
    press('ArrowDown')
    press('ArrowDown')
    press('Enter')
    expect(field.value).toBe('GPT-4')
    expect(screen.queryByRole('listbox')).toBeNull()
  })

  it('leaves Enter to the form while it is closed', () => {
    render(<Models />)
    screen.getByRole('combobox').focus()
    // True means that the default action was left alone, so a form could still be submitted.
    expect(press('Enter')).toBe(true)
  })

  it('closes only its own list on Escape, not the dialog around it', () => {
    const onClose = vi.fn()
    render(
      <AppModal ariaLabel="Settings" onClose={onClose}>
        <Models />
      </AppModal>,
    )
    const field = screen.getByRole<HTMLInputElement>('combobox')
    field.focus()
    fireEvent.click(field)
    // The first Escape is used up by the list. The second finds it closed and reaches the dialog.
    press('Escape')
    expect(screen.queryByRole('listbox')).toBeNull()
    expect(field.value).toBe('Own')
    expect(onClose).not.toHaveBeenCalled()
    press('Escape')
    expect(onClose).toHaveBeenCalledOnce()
  })

  it('keeps the focus when its button and its text field change places', () => {
    render(<Models stacked />)
    // Looked up anew each time, because opening replaces the button with a text field and closing
    // brings a new button.
    const closed = () => screen.getByRole('button', { name: /^Model/ })
    closed().focus()
    fireEvent.click(closed())
    expect(document.activeElement).toBe(screen.getByRole('combobox'))
    // Options are chosen on mouse down, so no click is needed.
    fireEvent.mouseDown(screen.getByRole('option', { name: 'Small' }))
    expect(document.activeElement).toBe(closed())
    expect(closed().textContent).toBe('Small')
  })
})
