/*
 * Drives the row menu through the DOM, as somebody with a mouse or a keyboard would, and checks
 * where the focus is when an action runs, which layer an Escape closes first, and what becomes of
 * the trigger when no action is left to show. An open menu is recognised by its `group` role, so a
 * null query for that role means closed.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { describe, expect, it, vi } from 'vitest'
import { AppModal } from './AppModal'
import { RowActionsMenu } from './RowActionsMenu'

/**
 * Keys go to whatever has the focus, so a press after a focus change also tests that change.
 */
const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })

const focusedText = () => document.activeElement?.textContent

describe('row actions', () => {
  const trigger = () => screen.getByRole('button', { name: 'Actions' })

  it('gives the focus back before the chosen action runs', () => {
    // The check sits in the mock, so it sees the focus during the call; looking after the click
    // would miss a late return.
    const remove = vi.fn(() => expect(document.activeElement).toBe(trigger()))
    const actions = [
      { label: 'Edit', onSelect: vi.fn() },
      { label: 'Secret', onSelect: vi.fn(), hidden: true },
      { label: 'Remove', onSelect: remove },
    ]
    render(<RowActionsMenu label="Actions" actions={actions} />)
    fireEvent.click(trigger())
    expect(focusedText()).toBe('Edit')
    press('ArrowDown')
    // One step down passes over Secret, which is hidden.
    expect(focusedText()).toBe('Remove')
    fireEvent.click(document.activeElement as HTMLElement)
    expect(remove).toHaveBeenCalledOnce()
    expect(screen.queryByRole('group')).toBeNull()
  })

  it('closes before the dialog around it on Escape, and on a press elsewhere', () => {
    const onClose = vi.fn()
    render(
      <AppModal ariaLabel="People" onClose={onClose}>
        <RowActionsMenu label="Actions" actions={[{ label: 'Edit', onSelect: vi.fn() }]} />
      </AppModal>,
    )
    fireEvent.click(trigger())
    press('Escape')
    expect(screen.queryByRole('group')).toBeNull()
    expect(onClose).not.toHaveBeenCalled()
    fireEvent.click(trigger())
    fireEvent.pointerDown(document.body)
    expect(screen.queryByRole('group')).toBeNull()
  })

  it('cannot be opened when every action is hidden', () => {
    render(
      <RowActionsMenu
        label="Actions"
        actions={[{ label: 'Edit', onSelect: vi.fn(), hidden: true }]}
      />,
    )
    expect(trigger().getAttribute('aria-description')).toBe('There is nothing to do here.')
  })
})
